#pragma once
// Modules: the program itself, or a library that exports GetComponentsModuleObject. A module makes the components whose
// classes it holds, and stays loaded while any of them lives.
//
// Each module has a module object of its own: a library compiles builtinmodule.cpp into itself. What is MODULE_LOCAL
// never binds to the same name in another module, although the program exports its symbols. A library is built with
// hidden visibility throughout, or the system keeps it loaded for ever.

#include "general/componentslib/objectmodel/componentbase.h"

#include <functional>

#define MODULE_LOCAL __attribute__((visibility("hidden")))
#define MODULE_EXPORT __attribute__((visibility("default")))

class IComponentsModule : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{989524A9-625D-48C8-AB03-7C084EB5265D}"_guid;

    virtual HRESULT Initialize() = 0;
    virtual HRESULT Shutdown() = 0;
    virtual uint32_t Lock() = 0;   // the lock count afterwards
    virtual uint32_t Unlock() = 0; // the lock count afterwards
    virtual HRESULT IsLocked(BOOL* out) = 0;
    // REGDB_E_CLASSNOTREG, with `out` as it was, when the module has no such component.
    virtual HRESULT CreateInstance(REFGUID componentId, REFIID interfaceId, void** out) = 0;

protected:
    ~IComponentsModule() = default;
};

// Makes one component and hands out its first reference.
using ComponentCreator = std::function<HRESULT(REFIID interfaceId, void** out)>;

// The module that holds the calling code. It takes no references: keep the plain pointer.
MODULE_LOCAL IComponentsModule* GetModuleObject();

// The one function that every module exports; the program's own module is reached through it too.
extern "C" MODULE_EXPORT HRESULT GetComponentsModuleObject(IComponentsModule** out);

// A static object next to each component class makes the class known to its module until the process ends. The first
// registration of an id stays.
class MODULE_LOCAL ComponentRegistration {
public:
    ComponentRegistration(REFGUID componentId, ComponentCreator creator);
    ~ComponentRegistration();
    ComponentRegistration(const ComponentRegistration&) = delete;
    ComponentRegistration& operator=(const ComponentRegistration&) = delete;

private:
    GUID m_componentId;
};
