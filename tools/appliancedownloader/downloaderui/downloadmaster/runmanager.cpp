#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/registrykey.h"
#include "platform/modules.h"

namespace {

constexpr wchar_t RunOnceKey[] = L"HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";
constexpr wchar_t ProgramKey[] = L"HKCU\\Software\\Orvantis\\DownloadManager";
constexpr DWORD ReadWrite = KEY_READ | KEY_WRITE;

template <class Work>
bool Attempt(const wchar_t* operation, Work&& work)
{
    TraceScope trace(DBG, operation);
    try {
        work();
        return true;
    } catch (const HRX& error) {
        LogFailed(operation, error);
        SetLastError(DWORD(HRESULT_CODE(error.GetCode())));
        return false;
    }
}

} // namespace

bool CRunManager::AddStart(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::AddStart", [&] {
        RegistryKey::Create(RunOnceKey, ReadWrite).WriteString(valueName, GetModuleFileName(nullptr));
    });
}

bool CRunManager::RemoveStart(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::RemoveStart",
                   [&] { RegistryKey::Open(RunOnceKey, ReadWrite).DeleteValue(valueName); });
}

bool CRunManager::SetProgressPath(const std::wstring& valueName, const std::wstring& workingFolder)
{
    return Attempt(L"CRunManager::SetProgressPath",
                   [&] { RegistryKey::Create(ProgramKey, ReadWrite).WriteString(valueName, workingFolder); });
}

std::optional<std::wstring> CRunManager::GetProgressPath(const std::wstring& valueName)
{
    std::wstring workingFolder;
    const bool isRead = Attempt(L"CRunManager::GetProgressPath", [&] {
        try {
            workingFolder = RegistryKey::Open(ProgramKey, ReadWrite).ReadString(valueName);
        } catch (const HRX& error) {
            error.ThrowIfFailedExcept(HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND)); // no download is registered
        }
    });
    return isRead ? std::optional(workingFolder) : std::nullopt;
}

bool CRunManager::RemoveProgressPath(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::RemoveProgressPath",
                   [&] { RegistryKey::Open(ProgramKey, ReadWrite).DeleteValue(valueName); });
}
