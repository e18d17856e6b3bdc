#pragma once
// The registry: named values in a tree of keys, kept for each user in $XDG_CONFIG_HOME/velnora/registry.ini.
//
// Several processes may write at once and a crash leaves the old or the new file. Key and value names match without
// regard to case; the empty value name is the key's default value. Results are returned, not left in the last error.
// Values of the user's RunOnce key are mirrored as an autostart entry of the desktop, which starts the program once.

#include "platform/errors.h"

#include <string>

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
LSTATUS RegCreateKeyExW(HKEY root, const wchar_t* subKey, DWORD access, HKEY* key); // makes missing parents
LSTATUS RegCloseKey(HKEY key);
LSTATUS RegDeleteValueW(HKEY key, const wchar_t* name);
LSTATUS RegSetValueExW(HKEY key, const wchar_t* name, DWORD type, const void* data, DWORD size);
// Text is wchar_t with its terminator, sizes are bytes. A null `data` asks for the size; a short buffer gives
// ERROR_MORE_DATA and the needed size.
LSTATUS RegQueryValueExW(HKEY key, const wchar_t* name, DWORD* type, void* data, DWORD* size);
LSTATUS RegEnumValueW(HKEY key, DWORD index, wchar_t* name, DWORD* nameLength, DWORD* type, void* data, DWORD* size);

constexpr DWORD RRF_RT_REG_SZ = 2;
constexpr DWORD RRF_RT_REG_EXPAND_SZ = 4;
constexpr DWORD RRF_RT_REG_DWORD = 0x10;
constexpr DWORD RRF_NOEXPAND = 0x10000000;
// As RegQueryValueExW, but always terminated, and ERROR_UNSUPPORTED_TYPE when the type is not among the flags.
LSTATUS RegGetValueW(HKEY root, const wchar_t* subKey, const wchar_t* name, DWORD flags, DWORD* type, void* data,
                     DWORD* size);
