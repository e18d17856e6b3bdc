#pragma once
// Helpers that controls share: the image that can be turned when it is drawn, and access to the clipboard.

#include "platform/image.h"

#include <istream>
#include <span>
#include <string>

namespace UI_Utils {

// A bitmap in memory: its header with the colour table behind it, and its bits.
struct DibImageData {
    const BITMAPINFOHEADER* info = nullptr;
    const void* bits = nullptr;
};

// An image for draw_gdiplus_image (graphics/image_drawing.h). It holds no transparency: items share images, and each
// passes its own when it draws. Moved, not copied.
class GdiplusImage {
public:
    GdiplusImage() = default;
    explicit GdiplusImage(CImage pixels) : m_pixels(std::move(pixels)) {}
    // These decode a copy of a bitmap given as its header with the colour table, and its bits. Empty when they are no
    // bitmap.
    explicit GdiplusImage(const DibImageData& bitmap);
    GdiplusImage(std::span<const std::byte> info, std::span<const std::byte> bits);

    // Decodes the bytes of a file and keeps no reference to them. Returns false, and is empty, when they are no image.
    bool load(std::span<const std::byte> file);
    // The same for a whole stream, whose position stays where it is. Null is no image. Throws an HRX when the stream
    // cannot be read.
    bool load_copy(std::istream* source);
    void reset() { m_pixels.Destroy(); }

    bool is_valid() const { return !m_pixels.IsNull(); }
    int width() const { return m_pixels.GetWidth(); } // 0 without an image
    int height() const { return m_pixels.GetHeight(); }
    const CImage& pixels() const { return m_pixels; }

private:
    CImage m_pixels;
};

// Throws an HRX when the clipboard cannot be opened.
bool ClipboardHasFormat(HWND owner, UINT format);
// Replaces what the clipboard holds, also by an empty text. Throws an HRX on failure.
void SetClipboardText(HWND owner, const std::wstring& text);

} // namespace UI_Utils
