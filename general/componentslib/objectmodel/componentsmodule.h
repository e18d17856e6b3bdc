#pragma once
// Modules: the program itself, or a library that exports GetComponentsModuleObject. A module creates the components
// whose classes it contains, and stays loaded while any of them lives.
//
// Each module has its own module object: a library compiles builtinmodule.cpp into itself. A MODULE_LOCAL symbol never
// binds to the same name in another module, although the program exports its symbols. A library must be built with
// hidden visibility, or the dynamic loader never unloads it.

#include "general/componentslib/objectmodel/componentbase.h"

#include <functional>

#define MODULE_LOCAL __attribute__((visibility("hidden")))
#define MODULE_EXPORT __attribute__((visibility("default")))

class IComponentsModule : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{989524A9-625D-48C8-AB03-7C084EB5265D}"_guid;

    virtual HRESULT Initialize() = 0;
    virtual HRESULT Shutdown() = 0;
    virtual uint32_t Lock() = 0;   // returns the new lock count
    virtual uint32_t Unlock() = 0; // returns the new lock count
    virtual HRESULT IsLocked(BOOL* out) = 0;
    // Returns REGDB_E_CLASSNOTREG and leaves `out` unchanged if the module has no such component.
    virtual HRESULT CreateInstance(REFGUID componentId, REFIID interfaceId, void** out) = 0;

protected:
    ~IComponentsModule() = default;
};

// Creates one component; the caller owns its first reference.
using ComponentCreator = std::function<HRESULT(REFIID interfaceId, void** out)>;

// Returns the module that contains the calling code. It is not reference-counted, so keep a raw pointer.
MODULE_LOCAL IComponentsModule* GetModuleObject();

// The one function that every module exports; the program's own module is reached through it too.
extern "C" MODULE_EXPORT HRESULT GetComponentsModuleObject(IComponentsModule** out);

// A static object next to each component class registers the class with its module until the process exits. The first
// registration of an id wins.
class MODULE_LOCAL ComponentRegistration {
public:
    ComponentRegistration(REFGUID componentId, ComponentCreator creator);
    ~ComponentRegistration();
    ComponentRegistration(const ComponentRegistration&) = delete;
    ComponentRegistration& operator=(const ComponentRegistration&) = delete;

private:
    GUID m_componentId;
};
