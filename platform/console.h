#pragma once
// The text console of a run without a window: UTF-8 on the standard output and error that the program was
// started with, redirected or not. Nothing here needs a terminal or the C library's locale.

#include "platform/errors.h"

#include <string_view>

// The text is out when the call returns. FALSE when nobody reads any more (a closed pipe does not end the program).
BOOL WriteConsoleText(std::wstring_view text);
BOOL WriteConsoleError(std::wstring_view text);
