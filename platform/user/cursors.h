#pragma once
// What stands behind a cursor handle, for the host that shows it.

#include "platform/window.h"

#include <cstddef>
#include <span>

struct CursorObject {
    StandardCursor shape = StandardCursor::Arrow;
    std::span<const std::byte> picture; // instead of the shape, when there is one
};
