#pragma once
// Console output for runs without a window. Writes UTF-8 to standard output and standard error, redirected or not.
// Needs neither a terminal nor the C library's locale.

#include "platform/errors.h"

#include <string_view>

// The text has been written when the call returns. Returns FALSE if the pipe is closed; that does not terminate the
// program.
BOOL WriteConsoleText(std::wstring_view text);
BOOL WriteConsoleError(std::wstring_view text);
