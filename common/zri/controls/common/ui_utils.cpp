#include "common/zri/controls/common/ui_utils.h"

#include "common/errorhandling/log.h"
#include "common/errorhandling/results.h"
#include "platform/clipboard.h"

#include <vector>

namespace UI_Utils {

namespace {

constexpr size_t BitmapFileHeaderSize = 14;

void append_little_endian(std::vector<std::byte>& bytes, uint32_t value)
{
    for (int shift = 0; shift < 32; shift += 8)
        bytes.push_back(std::byte(value >> shift));
}

} // namespace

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
