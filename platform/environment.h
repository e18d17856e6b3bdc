#pragma once
// Environment variables and INI files. Names match without regard to case. All calls may come from any thread: the
// variables are kept in a table of this layer's own, filled at the first use, and handed on to started programs.

#include "platform/errors.h"

#include <optional>
#include <string>
#include <vector>

// Nothing when the variable does not exist; an existing variable may be empty.
std::optional<std::wstring> GetEnvironmentValue(std::wstring_view name);
// Null removes the variable.
BOOL SetEnvironmentVariableW(const wchar_t* name, const wchar_t* value);
// Replaces each %NAME%; one that does not exist stays as written. %TEMP% and %TMP% are GetTempFolder's folder.
std::wstring ExpandEnvironmentStrings(std::wstring_view text);
// "NAME=value" lines for a new process.
std::vector<std::string> EnvironmentBlock();

// One value of an INI file (UTF-8, or UTF-16 with a byte-order mark), trimmed and without one pair of quotes. Section
// and key match without regard to case. Nothing when file, section or key is missing. Reads the file anew each time.
std::optional<std::wstring> ReadIniValue(std::wstring_view path, std::wstring_view section, std::wstring_view key);
