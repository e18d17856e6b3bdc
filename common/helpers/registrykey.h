#pragma once
// An open registry key, named by one path such as "HKEY_CURRENT_USER\Software\Orvantis".
//
// The part before the first backslash is the root: HKCR, HKLM, HKCU, HKU or the long form, in upper case. Failures are
// thrown as HRX.

#include "common/errorhandling/results.h"
#include "platform/registry.h"

#include <string>

class RegistryKey {
public:
    static RegistryKey Open(std::wstring fullPath, DWORD access);
    static RegistryKey Create(std::wstring fullPath, DWORD access); // opens the key when it exists

    RegistryKey(RegistryKey&& other) noexcept;
    ~RegistryKey();

    // A value of any length; the empty name is the key's default value.
    std::wstring ReadString(const std::wstring& valueName) const;
    // A single query without retry. `length` is in characters, including the terminator: the buffer size on input, the
    // required size on output.
    HRES QueryString(const std::wstring& valueName, wchar_t* buffer, DWORD& length) const;

    void WriteString(const std::wstring& valueName, const std::wstring& text);
    void DeleteValue(const std::wstring& valueName);

    void Close() noexcept; // logs a failure

    static HKEY SplitRoot(std::wstring& fullPath); // removes the root from the path
    static HKEY GetRootKey(std::wstring_view rootName);

private:
    explicit RegistryKey(HKEY key) : m_key(key) {}

    HKEY m_key = nullptr;
};

std::wstring ReadRegistryString(const std::wstring& fullPath, const std::wstring& valueName, DWORD access = KEY_READ);
