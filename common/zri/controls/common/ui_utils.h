#pragma once
// Helpers that controls share: the image that can be turned when it is drawn, and access to the clipboard.

#include "platform/image.h"

#include <span>
#include <string>

namespace UI_Utils {

// An image for draw_gdiplus_image (graphics/image_drawing.h). It holds no transparency: items share images, and each
// passes its own when it draws. Moved, not copied.
class GdiplusImage {
public:
    GdiplusImage() = default;
    explicit GdiplusImage(CImage pixels) : m_pixels(std::move(pixels)) {}
    // Decodes a bitmap given as its header with the colour table, and its bits. Empty when they are no bitmap.
    GdiplusImage(std::span<const std::byte> info, std::span<const std::byte> bits);

    // Decodes the bytes of a file and keeps no reference to them. Returns false, and is empty, when they are no image.
    // Metafiles (EMF, WMF) have no decoder.
    bool load(std::span<const std::byte> file);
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
