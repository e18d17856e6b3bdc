#include "common/zri/controls/common/ui_utils.h"

#include "common/errorhandling/log.h"
#include "common/errorhandling/results.h"
#include "platform/clipboard.h"

#include <cstdlib>
#include <iterator>
#include <vector>

namespace UI_Utils {

namespace {

constexpr size_t BitmapFileHeaderSize = 14;

void append_little_endian(std::vector<std::byte>& bytes, uint32_t value)
{
    for (int shift = 0; shift < 32; shift += 8)
        bytes.push_back(std::byte(value >> shift));
}

std::span<const std::byte> info_part(const DibImageData& bitmap)
{
    constexpr int highestIndexedDepth = 8;
    constexpr size_t colorSize = 4;
    if (!bitmap.info)
        return {};
    size_t colors = bitmap.info->biClrUsed;
    if (colors == 0 && bitmap.info->biBitCount <= highestIndexedDepth)
        colors = size_t(1) << bitmap.info->biBitCount;
    return {reinterpret_cast<const std::byte*>(bitmap.info), bitmap.info->biSize + colors * colorSize};
}

std::span<const std::byte> bits_part(const DibImageData& bitmap)
{
    if (!bitmap.info || !bitmap.bits)
        return {};
    const size_t rowSize = (size_t(std::abs(bitmap.info->biWidth)) * bitmap.info->biBitCount + 31) / 32 * 4;
    return {static_cast<const std::byte*>(bitmap.bits), rowSize * size_t(std::abs(bitmap.info->biHeight))};
}

} // namespace

GdiplusImage::GdiplusImage(const DibImageData& bitmap) : GdiplusImage(info_part(bitmap), bits_part(bitmap))
{
}

GdiplusImage::GdiplusImage(std::span<const std::byte> info, std::span<const std::byte> bits)
{
    const size_t bitsOffset = BitmapFileHeaderSize + info.size();
    std::vector<std::byte> file{std::byte('B'), std::byte('M')};
    append_little_endian(file, uint32_t(bitsOffset + bits.size()));
    append_little_endian(file, 0); // reserved
    append_little_endian(file, uint32_t(bitsOffset));
    file.insert(file.end(), info.begin(), info.end());
    file.insert(file.end(), bits.begin(), bits.end());
    load(file);
}

bool GdiplusImage::load(std::span<const std::byte> file)
{
    reset();
    return SUCCEEDED(m_pixels.Load(file));
}

bool GdiplusImage::load_copy(std::istream* source)
{
    reset();
    if (!source)
        return false;
    // The buffer can be read whatever error flags the stream has.
    std::streambuf& buffer = *source->rdbuf();
    const std::streampos position = buffer.pubseekoff(0, std::ios::cur, std::ios::in);
    if (buffer.pubseekpos(0, std::ios::in) != std::streampos(0))
        ThrowHR(E_FAIL);
    const std::string file{std::istreambuf_iterator<char>(&buffer), {}};
    if (buffer.pubseekpos(position, std::ios::in) != position)
        ThrowHR(E_FAIL);
    return load(std::as_bytes(std::span(file)));
}

bool ClipboardHasFormat(HWND owner, UINT format)
{
    const TraceScope trace(DBG, L"UI_Utils::ClipboardHasFormat");
    const OpenedClipboard clipboard(owner);
    if (!clipboard)
        ThrowLastError();
    for (UINT found = EnumClipboardFormats(0); found != 0; found = EnumClipboardFormats(found)) {
        if (found == format)
            return true;
    }
    return false;
}

void SetClipboardText(HWND owner, const std::wstring& text)
{
    const OpenedClipboard clipboard(owner);
    if (!clipboard || !EmptyClipboard() || !SetClipboardData(CF_UNICODETEXT, text))
        ThrowLastError();
}

} // namespace UI_Utils
