#pragma once
// Sets of bit flags that layouts and settings write as text: "ShowLines, FullRow 0x100".

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

struct FlagName {
    const wchar_t* name;
    uint32_t value;
};
using FlagNameTable = std::span<const FlagName>; // searched in order

// The value is stored only when the name is found.
bool FindFlagName(FlagNameTable table, std::wstring_view name, bool ignoreCase, uint32_t* value = nullptr);

// The attribute whose text a thread is parsing, and its document, where known. Only the log needs them, for an unknown
// name.
struct FlagSource {
    const wchar_t* attribute = nullptr;
    const std::wstring* document = nullptr;
};
extern constinit thread_local FlagSource CurrentFlagSource;

// Stores the OR of all parts that are names in the table or non-zero numbers. Skips the others; the log has those that
// are neither a name nor a number. Returns false and leaves `value` unchanged if no part was recognised.
bool ParseFlagSet(std::wstring_view text, FlagNameTable table, uint32_t* value = nullptr, bool ignoreCase = false);
