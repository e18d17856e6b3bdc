#include "general/componentslib/moduleholder.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/files.h"

namespace {

HMODULE LoadModuleLibrary(const std::wstring& path)
{
    // The full path, since a bare name would be looked for beside the program.
    const HMODULE library = LoadLibraryExW(GetFullPath(path).c_str(), 0);
    HRX hr = BOOL(library != nullptr);
    return library;
}

} // namespace

CModuleHolder::CModuleHolder(const std::wstring& libraryPath)
    : m_libraryPath(libraryPath)
    , m_library(LoadModuleLibrary(libraryPath))
{
    try {
        Start();
    } catch (...) {
        FreeLibrary(m_library);
        throw;
    }
}

void CModuleHolder::Start()
{
    m_entryPoint = reinterpret_cast<EntryPoint>(GetProcAddress(m_library, "GetComponentsModuleObject"));
    HRX hr = BOOL(m_entryPoint != nullptr);
    hr = m_entryPoint(&m_module);
    hr = m_module->Initialize();
}

CModuleHolder::~CModuleHolder()
{
    LOG(INFO, L"Shutting down module: " << m_libraryPath);
    if (!ShutdownModule()) {
        LOG(WARN, L"Module '" << m_libraryPath << L"' is locked - pinning it to prevent unloading");
        const HRES pinned = PinModule(reinterpret_cast<const void*>(m_entryPoint));
        if (pinned.Failed()) {
            LOG(WARN, L"Pinning module failed: " << pinned);
            return; // skipping the unload also keeps it loaded
        }
    }
    LOG(INFO, L"Releasing module: " << m_libraryPath);
    FreeLibrary(m_library);
}

bool CModuleHolder::ShutdownModule() const
{
    const HRES shutdown = m_module->Shutdown();
    if (shutdown.Failed()) {
        LOG(WARN, L"Module '" << m_libraryPath << L" shutdown failed: " << shutdown);
        return false;
    }
    BOOL locked = TRUE;
    return SUCCEEDED(m_module->IsLocked(&locked)) && !locked;
}
