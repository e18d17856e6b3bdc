#pragma once
// Environment variables and INI files. Names are case-insensitive unless noted otherwise. All functions are
// thread-safe: this layer keeps its own copy of the variables, made on first use, and passes it to child processes.

#include "platform/errors.h"

#include <optional>
#include <string>
#include <vector>

// Returns nullopt if the variable does not exist; an existing variable may be empty.
std::optional<std::wstring> GetEnvironmentValue(std::wstring_view name, bool matchCase = false);
// A null value removes the variable.
BOOL SetEnvironmentVariableW(const wchar_t* name, const wchar_t* value);
// Expands each %NAME%; undefined names are left unchanged. %TEMP% and %TMP% expand to GetTempFolder's result.
std::wstring ExpandEnvironmentStrings(std::wstring_view text);
// "NAME=value" lines for a new process.
std::vector<std::string> EnvironmentBlock();

// Reads one value from an INI file (UTF-8, or UTF-16 with a byte-order mark), trims it and removes one pair of quotes.
// Section and key are case-insensitive. Returns nullopt if the file, section or key is missing. Nothing is cached.
std::optional<std::wstring> ReadIniValue(std::wstring_view path, std::wstring_view section, std::wstring_view key);
