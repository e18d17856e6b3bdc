#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/modules.h"
#include "platform/registry.h"

namespace {

constexpr wchar_t RunOnceKey[] = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";
constexpr wchar_t ProgramKey[] = L"Software\\Orvantis\\DownloadManager";
constexpr DWORD ReadWrite = KEY_READ | KEY_WRITE;

class OpenKey {
public:
    enum class Missing { Fail, Create };

    OpenKey(const wchar_t* path, Missing missing)
    {
        HRX hr = missing == Missing::Create ? RegCreateKeyExW(HKEY_CURRENT_USER, path, ReadWrite, &m_key)
                                            : RegOpenKeyExW(HKEY_CURRENT_USER, path, ReadWrite, &m_key);
    }
    ~OpenKey() { RegCloseKey(m_key); }
    OpenKey(const OpenKey&) = delete;
    OpenKey& operator=(const OpenKey&) = delete;

    HKEY Get() const { return m_key; }

private:
    HKEY m_key = nullptr;
};

void WriteText(const wchar_t* keyPath, const std::wstring& valueName, const std::wstring& text)
{
    const OpenKey key(keyPath, OpenKey::Missing::Create);
    HRX hr =
        RegSetValueExW(key.Get(), valueName.c_str(), REG_SZ, text.c_str(), DWORD((text.size() + 1) * sizeof(wchar_t)));
}

void DeleteValue(const wchar_t* keyPath, const std::wstring& valueName)
{
    const OpenKey key(keyPath, OpenKey::Missing::Fail);
    HRX hr = RegDeleteValueW(key.Get(), valueName.c_str());
}

std::wstring ReadPath(const wchar_t* keyPath, const std::wstring& valueName)
{
    const OpenKey key(keyPath, OpenKey::Missing::Fail);
    wchar_t text[MAX_PATH] = {};
    DWORD size = sizeof(text);
    HRX hr = RegGetValueW(key.Get(), nullptr, valueName.c_str(), RRF_RT_REG_SZ | RRF_RT_REG_EXPAND_SZ | RRF_NOEXPAND,
                          nullptr, text, &size);
    return text;
}

template <class Work>
bool Attempt(const wchar_t* operation, Work&& work)
{
    TraceScope trace(DBG, operation);
    try {
        work();
        return true;
    } catch (const HRX& error) {
        LogFailed(operation, error);
        return false;
    }
}

} // namespace

bool CRunManager::AddStart(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::AddStart", [&] { WriteText(RunOnceKey, valueName, GetModuleFileName(nullptr)); });
}

bool CRunManager::RemoveStart(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::RemoveStart", [&] { DeleteValue(RunOnceKey, valueName); });
}

bool CRunManager::SetProgressPath(const std::wstring& valueName, const std::wstring& workingFolder)
{
    return Attempt(L"CRunManager::SetProgressPath", [&] { WriteText(ProgramKey, valueName, workingFolder); });
}

std::wstring CRunManager::GetProgressPath(const std::wstring& valueName)
{
    std::wstring workingFolder;
    Attempt(L"CRunManager::GetProgressPath", [&] { workingFolder = ReadPath(ProgramKey, valueName); });
    return workingFolder;
}

bool CRunManager::RemoveProgressPath(const std::wstring& valueName)
{
    return Attempt(L"CRunManager::RemoveProgressPath", [&] { DeleteValue(ProgramKey, valueName); });
}
