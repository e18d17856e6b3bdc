#pragma once
// The registry: named values in a tree of keys, kept for each user in $XDG_CONFIG_HOME/velnora/registry.ini.
//
// Several processes may write concurrently, and a crash leaves either the old or the new file. Key and value names are
// case-insensitive; the empty value name is the key's default value. Functions return their error code and do not set
// the last error. Values of the user's RunOnce key are mirrored as a desktop autostart entry, which starts the program
// once.

#include "platform/errors.h"

#include <string>
#include <string_view>

constexpr LSTATUS StatusFromCode(DWORD code)
{
    return static_cast<LSTATUS>(static_cast<int32_t>(code));
}

struct RegistryKeyObject;
using HKEY = RegistryKeyObject*;
inline const HKEY HKEY_CURRENT_USER = reinterpret_cast<HKEY>(uintptr_t(0x80000001));
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(uintptr_t(0x80000002));
inline const HKEY HKEY_CLASSES_ROOT = reinterpret_cast<HKEY>(uintptr_t(0x80000000));
inline const HKEY HKEY_USERS = reinterpret_cast<HKEY>(uintptr_t(0x80000003));

constexpr DWORD KEY_READ = 0x20019;
constexpr DWORD KEY_WRITE = 0x20006;

constexpr DWORD REG_NONE = 0;
constexpr DWORD REG_SZ = 1;
constexpr DWORD REG_EXPAND_SZ = 2;
constexpr DWORD REG_BINARY = 3;
constexpr DWORD REG_DWORD = 4;
constexpr DWORD REG_MULTI_SZ = 7;
constexpr DWORD REG_QWORD = 11;

LSTATUS RegOpenKeyExW(HKEY root, const wchar_t* subKey, DWORD access, HKEY* key);
LSTATUS RegCreateKeyExW(HKEY root, const wchar_t* subKey, DWORD access, HKEY* key); // creates missing parent keys
LSTATUS RegCloseKey(HKEY key);
LSTATUS RegDeleteValueW(HKEY key, const wchar_t* name);
LSTATUS RegSetValueExW(HKEY key, const wchar_t* name, DWORD type, const void* data, DWORD size);
// Strings are wchar_t and include the terminator; sizes are in bytes. A null `data` queries the size. A buffer that is
// too small returns ERROR_MORE_DATA and the required size.
LSTATUS RegQueryValueExW(HKEY key, const wchar_t* name, DWORD* type, void* data, DWORD* size);
LSTATUS RegEnumValueW(HKEY key, DWORD index, wchar_t* name, DWORD* nameLength, DWORD* type, void* data, DWORD* size);

constexpr DWORD RRF_RT_REG_SZ = 2;
constexpr DWORD RRF_RT_REG_EXPAND_SZ = 4;
constexpr DWORD RRF_RT_REG_DWORD = 0x10;
constexpr DWORD RRF_NOEXPAND = 0x10000000;
// Like RegQueryValueExW, but always terminates strings, and returns ERROR_UNSUPPORTED_TYPE if `flags` excludes the
// type.
LSTATUS RegGetValueW(HKEY root, const wchar_t* subKey, const wchar_t* name, DWORD flags, DWORD* type, void* data,
                     DWORD* size);

// The file that holds the user's values, to name it in messages.
std::wstring GetRegistryFile();

// Removes the RunOnce value, and its autostart entry, that started this process; `startedAs` is its argv[0]. Returns
// false if it was started in another way. Call it early in main, so that a start that fails is not repeated at each
// login.
bool TakeBackAutostart(std::string_view startedAs);
