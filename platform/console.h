#pragma once
// The text console of a run without a window: UTF-8 on the standard output that the program was started with,
// redirected or not. Nothing here needs a terminal or the C library's locale.

#include "platform/errors.h"

#include <string_view>

// Writes the text and flushes it. FALSE when nobody reads any more (a closed pipe does not end the program).
BOOL WriteConsoleText(std::wstring_view text);
