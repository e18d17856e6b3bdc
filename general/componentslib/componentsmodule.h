#pragma once
// Modules: the program itself, or a library that exports GetComponentsModuleObject. A module makes the components whose
// classes it holds, and stays loaded while any of them lives.

#include "general/componentslib/componentbase.h"

#include <functional>

class IComponentsModule : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{989524A9-625D-48C8-AB03-7C084EB5265D}"_guid;

    virtual HRESULT Initialize() = 0;
    virtual HRESULT Shutdown() = 0;
    virtual uint32_t Lock() = 0;   // the lock count afterwards
    virtual uint32_t Unlock() = 0; // the lock count afterwards
    virtual HRESULT IsLocked(BOOL* out) = 0;
    virtual HRESULT CreateInstance(REFGUID componentId, REFIID interfaceId, void** out) = 0;

protected:
    ~IComponentsModule() = default;
};

// Makes one component and hands out its first reference.
using ComponentCreator = std::function<HRESULT(REFIID interfaceId, void** out)>;

// The module that holds the calling code.
IComponentsModule* GetModuleObject();

extern "C" HRESULT GetComponentsModuleObject(IComponentsModule** out);

// A static object next to each component class makes the class known to its module until the process ends. The first
// registration of an id stays.
class ComponentRegistration {
public:
    ComponentRegistration(REFGUID componentId, ComponentCreator creator);
    ~ComponentRegistration();
    ComponentRegistration(const ComponentRegistration&) = delete;
    ComponentRegistration& operator=(const ComponentRegistration&) = delete;

private:
    GUID m_componentId;
};
