#pragma once
// The picture that the desktop shows for the program's windows, as in its task bar.

#include <cstddef>
#include <span>

void SetProgramIcon(std::span<const std::byte> pngFile);
