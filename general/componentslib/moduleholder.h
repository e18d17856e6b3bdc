#pragma once
// One loaded module library, from its initialisation to its end.
//
// The library is unloaded with the holder, unless components that its code has made are still alive: then it stays in
// the process for good, for they may still be called.

#include "general/componentslib/objectmodel/componentsmodule.h"
#include "platform/modules.h"

#include <string>

class CModuleHolder {
public:
    explicit CModuleHolder(const std::wstring& libraryPath); // throws HRX; the library is unloaded again
    ~CModuleHolder();
    CModuleHolder(const CModuleHolder&) = delete;
    CModuleHolder& operator=(const CModuleHolder&) = delete;

    IComponentsModule* GetModule() const { return m_module; }

private:
    using EntryPoint = decltype(&GetComponentsModuleObject);

    void Start();
    bool ShutdownModule() const; // false when its code may still be called

    const std::wstring m_libraryPath;
    const HMODULE m_library;
    EntryPoint m_entryPoint = nullptr;
    IComponentsModule* m_module = nullptr; // modules are not counted
};
