#pragma once
// The data behind a cursor handle, for the host that displays it.

#include "platform/window.h"

#include <cstddef>
#include <span>

struct CursorObject {
    StandardCursor shape = StandardCursor::Arrow;
    std::span<const std::byte> picture; // if not empty, replaces the shape
};
