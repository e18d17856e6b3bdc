#pragma once
// CImage: a picture in memory, decoded from a file's bytes or drawn by the program.
//
// Pixels are always premultiplied 32-bit ARGB, whatever the file format, so blending needs no conversion. A CImage owns
// its bitmap, is move-only, and is not thread-safe.

#include "platform/gdi.h"

#include <cstddef>
#include <optional>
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

    // The image starts transparent with createAlphaChannel, otherwise black. Returns FALSE unless the size is positive.
    BOOL Create(int width, int height, DWORD flags = 0);
    // Decodes PNG, JPEG, BMP, GIF, ICO and any other installed format. On failure the old image is kept. A PNG marked
    // as 192 dpi has half its file's width and height in logical pixels; a high-DPI screen shows its full resolution.
    // An EMF or WMF picture is sharp at every size to which it is stretched, until its pixels are read or changed.
    HRESULT Load(std::span<const std::byte> file, DWORD flags = 0);
    // As Load, but a PNG is decoded only when its pixels are first needed. For resources: the bytes must outlive the
    // image, and a damaged file is not reported but becomes a null image.
    HRESULT LoadOnDemand(std::span<const std::byte> file, DWORD flags = 0);
    void Attach(HBITMAP bitmap); // takes ownership
    HBITMAP Detach();            // passes ownership to the caller
    void Destroy();

    bool IsNull() const { return !m_bitmap && !m_undecoded; }
    bool IsMetafile() const; // an EMF or WMF picture whose pixels were neither read nor changed
    HBITMAP GetBitmap() const;
    int GetWidth() const;
    int GetHeight() const;
    COLORREF GetPixel(int x, int y) const;

    // Returns a context that draws on the image; valid until ReleaseDC.
    HDC GetDC();
    void ReleaseDC();

    // Both stretch the source into the target rectangle and respect the alpha of the pixels.
    BOOL Draw(HDC context, const RECT& target, const RECT& source) const;
    BOOL AlphaBlend(HDC context, const RECT& target, const RECT& source, BYTE alpha) const;

private:
    struct Undecoded {
        std::span<const std::byte> file;
        DWORD flags;
        SIZE size;
    };

    mutable HBITMAP m_bitmap = nullptr;
    HDC m_context = nullptr;
    mutable std::optional<Undecoded> m_undecoded; // only while there is no bitmap
};
