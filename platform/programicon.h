#pragma once
// The icon that the desktop shows for the program's windows, for example in the task bar.

#include <cstddef>
#include <span>

void SetProgramIcon(std::span<const std::byte> pngFile);
