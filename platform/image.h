#pragma once
// CImage: a picture in memory, decoded from a file's bytes or drawn by the program.
//
// Pixels are premultiplied 32-bit ARGB, whatever the file held, so a picture blends as it is. A CImage owns its bitmap;
// it is moved, not copied, and used by one thread at a time.

#include "platform/gdi.h"

#include <cstddef>
#include <span>

class CImage {
public:
    static constexpr DWORD createAlphaChannel = 1;
    // Premultiplies by alpha / 256 and rounds down, so that 255 becomes 254 in an opaque pixel of a file with alpha.
    static constexpr DWORD loadRoundingDown = 1;

    CImage() = default;
    ~CImage();
    CImage(CImage&& other) noexcept;
    CImage& operator=(CImage&& other) noexcept;

    // Transparent at first with createAlphaChannel, else black. FALSE for a size that is not positive.
    BOOL Create(int width, int height, DWORD flags = 0);
    // PNG, JPEG, BMP, GIF, ICO and what else the machine can decode. The old picture stays when the bytes are none.
    // A PNG marked 192 dpi has half as many pixels each way as its file; a fine screen shows all of the file's.
    HRESULT Load(std::span<const std::byte> file, DWORD flags = 0);
    void Attach(HBITMAP bitmap); // takes it over
    HBITMAP Detach();            // gives it away
    void Destroy();

    bool IsNull() const { return !m_bitmap; }
    HBITMAP GetBitmap() const { return m_bitmap; }
    int GetWidth() const;
    int GetHeight() const;
    COLORREF GetPixel(int x, int y) const;

    // A context that draws on the picture, until ReleaseDC.
    HDC GetDC();
    void ReleaseDC();

    // Both stretch the source into the target rectangle and respect the alpha of the pixels.
    BOOL Draw(HDC context, const RECT& target, const RECT& source) const;
    BOOL AlphaBlend(HDC context, const RECT& target, const RECT& source, BYTE alpha) const;

private:
    HBITMAP m_bitmap = nullptr;
    HDC m_context = nullptr;
};
