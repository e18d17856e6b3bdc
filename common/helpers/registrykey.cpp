#include "common/helpers/registrykey.h"

#include "common/errorhandling/log.h"

#include <utility>

RegistryKey RegistryKey::Open(std::wstring fullPath, DWORD access)
{
    const HKEY root = SplitRoot(fullPath);
    HKEY key = nullptr;
    HRX hr = RegOpenKeyExW(root, fullPath.c_str(), access, &key);
    return RegistryKey(key);
}

RegistryKey RegistryKey::Create(std::wstring fullPath, DWORD access)
{
    const HKEY root = SplitRoot(fullPath);
    HKEY key = nullptr;
    HRX hr = RegCreateKeyExW(root, fullPath.c_str(), access, &key);
    return RegistryKey(key);
}

RegistryKey::RegistryKey(RegistryKey&& other) noexcept : m_key(std::exchange(other.m_key, nullptr))
{
}

RegistryKey::~RegistryKey()
{
    Close();
}

std::wstring RegistryKey::ReadString(const std::wstring& valueName) const
{
    std::wstring text(127, L'\0');
    for (;;) {
        const DWORD offered = DWORD(text.size() + 1);
        DWORD length = offered;
        const HRES read = QueryString(valueName, text.data(), length);
        const bool tooShort = read.GetCode() == HRESULT_FROM_WIN32(ERROR_MORE_DATA) ||
                              read.GetCode() == HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER);
        if (!tooShort || length <= offered)
            read.ThrowIfFailed();
        text.resize(length > 0 ? length - 1 : 0);
        if (read.Succeeded())
            return text;
    }
}

HRES RegistryKey::QueryString(const std::wstring& valueName, wchar_t* buffer, DWORD& length) const
{
    DWORD size = length * DWORD(sizeof(wchar_t));
    const HRES result = RegGetValueW(m_key, nullptr, valueName.c_str(), RRF_RT_REG_SZ, nullptr, buffer, &size);
    length = size / DWORD(sizeof(wchar_t));
    return result;
}

void RegistryKey::WriteString(const std::wstring& valueName, const std::wstring& text)
{
    HRX hr = RegSetValueExW(m_key, valueName.c_str(), REG_SZ, text.c_str(), DWORD((text.size() + 1) * sizeof(wchar_t)));
}

void RegistryKey::DeleteValue(const std::wstring& valueName)
{
    HRX hr = RegDeleteValueW(m_key, valueName.c_str());
}

void RegistryKey::Close() noexcept
{
    if (!m_key)
        return;
    const HRES closed = RegCloseKey(std::exchange(m_key, nullptr));
    if (closed.Failed())
        LOG(ERR, L"Failed closing registry key due to " << closed);
}

HKEY RegistryKey::SplitRoot(std::wstring& fullPath)
{
    const size_t end = fullPath.find(L'\\');
    if (end == fullPath.npos)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
    const HKEY root = GetRootKey(std::wstring_view(fullPath).substr(0, end));
    fullPath.erase(0, end + 1);
    return root;
}

HKEY RegistryKey::GetRootKey(std::wstring_view rootName)
{
    if (rootName == L"HKCR" || rootName == L"HKEY_CLASSES_ROOT")
        return HKEY_CLASSES_ROOT;
    if (rootName == L"HKLM" || rootName == L"HKEY_LOCAL_MACHINE")
        return HKEY_LOCAL_MACHINE;
    if (rootName == L"HKCU" || rootName == L"HKEY_CURRENT_USER")
        return HKEY_CURRENT_USER;
    if (rootName == L"HKU" || rootName == L"HKEY_USERS")
        return HKEY_USERS;
    ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
}

std::wstring ReadRegistryString(const std::wstring& fullPath, const std::wstring& valueName, DWORD access)
{
    return RegistryKey::Open(fullPath, access).ReadString(valueName);
}
