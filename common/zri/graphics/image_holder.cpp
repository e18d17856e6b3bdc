#include "common/zri/graphics/image_holder.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "common/zri/markup/documents.h"
#include "platform/modules.h"

#include <utility>

namespace ZRILibrary {

namespace {

thread_local ImageMode currentImageMode = ImageMode::Bitmap;

} // namespace

bool ImageHolder::load(std::span<const std::byte> file, bool gdiplus)
{
    CImage image;
    if (FAILED(image.Load(file, gdiplus ? 0 : CImage::loadRoundingDown)))
        return false;
    *this = ImageHolder(std::move(image));
    if (gdiplus)
        convert_to_gdiplus();
    return true;
}

bool ImageHolder::load_file(const std::wstring& path, bool gdiplus)
{
    if (!gdiplus && !FileExists(find_layout_file(path)) && load_resource(path))
        return true;
    std::string file;
    if (const HRES read = load_layout_text(path, file, image_resource_type(path)); read.Failed()) {
        LOG(WARN, L"ZRI: a picture cannot be read: " << read);
        return false;
    }
    if (load(std::as_bytes(std::span(file)), gdiplus))
        return true;
    LOG(WARN, L"ZRI: a picture is damaged: " << display_layout_file(path));
    return false;
}

// Most pictures of a window are for other pages and states, and many are never shown.
bool ImageHolder::load_resource(const std::wstring& path)
{
    CImage image;
    const auto resource = FindResourceData(nullptr, image_resource_type(path), GetFileNameAndExtension(path));
    if (FAILED(image.LoadOnDemand(resource, CImage::loadRoundingDown)))
        return false;
    *this = ImageHolder(std::move(image));
    return true;
}

void ImageHolder::convert_to_gdiplus()
{
    if (!m_cimage.IsNull())
        m_gdiplus = UI_Utils::GdiplusImage(std::exchange(m_cimage, CImage()));
}

std::wstring image_resource_type(std::wstring_view name, bool* isMetafile)
{
    const std::wstring extension = to_lower_invariant(SplitPath(name).extension);
    if (extension.empty())
        return {};
    const bool metafile = extension == L".emf" || extension == L".wmf";
    if (isMetafile)
        *isMetafile = metafile;
    if (!metafile)
        return L"PNG";
    return extension == L".emf" ? L"EMF" : L"WMF";
}

ImageMode get_image_mode()
{
    return currentImageMode;
}

ImageMode set_image_mode(ImageMode mode)
{
    return std::exchange(currentImageMode, mode);
}

ImagePtr ThreadObjectRegistry::get(const std::wstring& path) const
{
    if (const ImagePtr* const cached = find(path))
        return *cached;
    bool metafile = false;
    image_resource_type(path, &metafile);
    auto image = std::make_shared<ImageHolder>();
    if (!image->load_file(path, metafile || currentImageMode == ImageMode::Gdiplus))
        return nullptr;
    return insert(path, std::move(image));
}

} // namespace ZRILibrary
