#pragma once
// Groups of an item's properties: what is copied, swapped or animated. Items and layouts both name them.

#include <cstdint>
#include <string_view>

namespace ZRILibrary {

namespace CopyOption {
constexpr uint16_t image = 0x1; // the image, its name in `text`, `clip` and `scale`
constexpr uint16_t text = 0x2;  // the text, its colour, options and font
constexpr uint16_t item_class = 0x4;
constexpr uint16_t pos = 0x8; // the top-left corner and `clip`
constexpr uint16_t size = 0x10;
constexpr uint16_t color = 0x40;
constexpr uint16_t empty = 0x80; // no group: copies values even when they are empty or at their default
constexpr uint16_t transparency = 0x200;
constexpr uint16_t angle = 0x400;
constexpr uint16_t frame = 0x800; // `frame_width` and `ellipse`
constexpr uint16_t flags = 0x1000;
constexpr uint16_t full = 0x1E7F; // every group, without `empty`
} // namespace CopyOption

// Reads a list such as "pos,size". Returns false, and leaves the value unchanged, when it names nothing.
bool read_copy_options(std::wstring_view text, uint32_t& value);

} // namespace ZRILibrary
