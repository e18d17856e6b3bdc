#pragma once
// The basic types used throughout the system.
//
// Each kind of result is a distinct type: `HRX hr = Call()` selects the meaning (HRESULT, BOOL, LSTATUS or Win32 code)
// by overload, so these four must never be the same type. All types named "long" have 32 bits; C++ `long` has 64 here
// and is not used anywhere.

#include <cstddef>
#include <cstdint>
#include <cstring>

enum HRESULT : int32_t {};
enum LSTATUS : int32_t {};

using BOOL = int;
using BYTE = uint8_t;
using WORD = uint16_t;
using DWORD = uint32_t;
using UINT = uint32_t;
using LONG = int32_t;
using ULONG = uint32_t;
using LANGID = uint16_t;
using ATOM = uint16_t;

using UINT_PTR = uintptr_t;
using LONG_PTR = intptr_t;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;
constexpr size_t MAX_PATH = 260;

// A handle that CloseHandle closes: a file or a named mutex. It points to a subclass of HandleObject (handle.h).
struct HandleObject;
using HANDLE = HandleObject*;
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t(-1));

struct GUID {
    uint32_t Data1;
    uint16_t Data2;
    uint16_t Data3;
    uint8_t Data4[8];
};
using REFGUID = const GUID&;
using REFIID = const GUID&;
constexpr GUID GUID_NULL{};

inline bool IsEqualGUID(REFGUID left, REFGUID right)
{
    return std::memcmp(&left, &right, sizeof(GUID)) == 0;
}

inline bool operator==(REFGUID left, REFGUID right)
{
    return IsEqualGUID(left, right);
}

inline bool operator!=(REFGUID left, REFGUID right)
{
    return !IsEqualGUID(left, right);
}

namespace Detail {

consteval uint64_t HexDigits(const char* text, size_t count)
{
    uint64_t value = 0;
    for (size_t i = 0; i < count; ++i) {
        const char c = text[i];
        if (c >= '0' && c <= '9')
            value = value * 16 + uint64_t(c - '0');
        else if (c >= 'A' && c <= 'F')
            value = value * 16 + uint64_t(c - 'A' + 10);
        else if (c >= 'a' && c <= 'f')
            value = value * 16 + uint64_t(c - 'a' + 10);
        else
            throw "not a hexadecimal digit";
    }
    return value;
}

} // namespace Detail

// A GUID literal in the usual text form: "{51C3FBA2-85FE-436B-A0FF-1C61A5C0C585}"_guid.
consteval GUID operator""_guid(const char* text, size_t length)
{
    if (length != 38 || text[0] != '{' || text[9] != '-' || text[14] != '-' || text[19] != '-' || text[24] != '-' ||
        text[37] != '}')
        throw "a GUID is written {XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX}";
    GUID guid{};
    guid.Data1 = uint32_t(Detail::HexDigits(text + 1, 8));
    guid.Data2 = uint16_t(Detail::HexDigits(text + 10, 4));
    guid.Data3 = uint16_t(Detail::HexDigits(text + 15, 4));
    for (size_t i = 0; i < 2; ++i)
        guid.Data4[i] = uint8_t(Detail::HexDigits(text + 20 + 2 * i, 2));
    for (size_t i = 0; i < 6; ++i)
        guid.Data4[2 + i] = uint8_t(Detail::HexDigits(text + 25 + 2 * i, 2));
    return guid;
}

struct FILETIME {
    DWORD dwLowDateTime;
    DWORD dwHighDateTime;
};

struct SYSTEMTIME {
    WORD wYear;
    WORD wMonth;
    WORD wDayOfWeek;
    WORD wDay;
    WORD wHour;
    WORD wMinute;
    WORD wSecond;
    WORD wMilliseconds;
};

constexpr WORD LOWORD(uintptr_t value)
{
    return WORD(value & 0xFFFF);
}

constexpr WORD HIWORD(uintptr_t value)
{
    return WORD((value >> 16) & 0xFFFF);
}
