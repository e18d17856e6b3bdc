#pragma once
// The images of items, and the per-thread registry through which items share them by name.
//
//     const ThreadObjectRegistry images;
//     item.props.image = images.get(L"images\\logo.png"); // the file, else the program's resource "logo.png"
//
// Items share the holder itself: assigning to it changes the picture of all of them.

#include "common/zri/app/thread_cache.h"
#include "common/zri/controls/common/ui_utils.h"
#include "common/zri/zri_forward.h"

#include <string>
#include <string_view>

namespace ZRILibrary {

// One image in one of two forms. Only the GDI+ form can be turned, or cut to its item at natural size.
class ImageHolder {
public:
    ImageHolder() = default;
    explicit ImageHolder(UI_Utils::GdiplusImage image) : m_gdiplus(std::move(image)) {}
    explicit ImageHolder(CImage image) : m_cimage(std::move(image)) {}

    // Both return false and keep the old image when there is nothing to decode.
    bool load(std::span<const std::byte> file, bool gdiplus);
    bool load_file(const std::wstring& path, bool gdiplus); // the file, else the resource with its file name

    // Gives a CImage the GDI+ form, for an item with an angle.
    void convert_to_gdiplus();

    bool is_empty() const { return pixels().IsNull(); }
    int width() const { return pixels().GetWidth(); } // 0 without an image
    int height() const { return pixels().GetHeight(); }

    const UI_Utils::GdiplusImage* gdiplus_form() const { return m_gdiplus.is_valid() ? &m_gdiplus : nullptr; }
    const CImage& pixels() const { return m_gdiplus.is_valid() ? m_gdiplus.pixels() : m_cimage; } // of either form

private:
    bool load_resource(const std::wstring& path);

    UI_Utils::GdiplusImage m_gdiplus;
    CImage m_cimage;
};

// The type of the resource that holds an image of this name: "EMF", "WMF", else "PNG". For a name without an extension
// it is empty, and the flag is not written.
std::wstring image_resource_type(std::wstring_view name, bool* isMetafile = nullptr);

// The form in which the registry loads images. A document chooses it for the time in which it is loaded.
enum class ImageMode {
    Bitmap = 1,
    Gdiplus = 2,
};

ImageMode get_image_mode();
ImageMode set_image_mode(ImageMode mode); // for the calling thread; returns the previous mode

// A scope on the thread's images. Every item list holds one, so an image is decoded once while any list lives.
class ThreadObjectRegistry : public ThreadCache<ImagePtr> {
public:
    // Loads the image on first use. Returns null when it cannot be loaded; the next call tries again.
    ImagePtr get(const std::wstring& path) const;
};

} // namespace ZRILibrary
