#pragma once
// One loaded module library, from its initialisation to its shutdown.
//
// The destructor unloads the library, unless components that it created are still alive. In that case the library stays
// loaded permanently, because they may still be called.

#include "general/componentslib/objectmodel/componentsmodule.h"
#include "platform/modules.h"

#include <string>

class CModuleHolder {
public:
    explicit CModuleHolder(const std::wstring& libraryPath); // on failure, unloads the library and throws HRX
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
    IComponentsModule* m_module = nullptr; // modules are not reference-counted
};
