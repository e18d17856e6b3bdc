#pragma once
// The paths of the program and its libraries. A null module means the program. All throw HRX for an unknown module.

#include "platform/modules.h"

HMODULE GetCurrentModule(); // the program or library that contains this code
bool IsMainExecutable(HMODULE module);

std::wstring GetModulePath(HMODULE module = nullptr);
std::wstring GetModuleFolder(HMODULE module = nullptr); // with its trailing separator
std::wstring GetModuleName(HMODULE module = nullptr, bool withoutExtension = false);
