#include "common/zri/graphics/fonts.h"

#include "platform/text.h"

#include <algorithm>
#include <cwchar>
#include <optional>

namespace ZRILibrary {

namespace {

// Heights come from documents and slots. The font engine fails on letters that are far larger than any screen.
constexpr int LargestFontHeight = 4096;

int limit_height(int64_t height)
{
    return int(std::clamp<int64_t>(height, -LargestFontHeight, LargestFontHeight));
}

void set_face_name(LOGFONTW& font, std::wstring_view name)
{
    font.lfFaceName[name.copy(font.lfFaceName, LF_FACESIZE - 1)] = L'\0';
}

template <typename Field>
void set_unless_zero(Field& field, int value)
{
    if (value != 0)
        field = Field(value);
}

std::optional<LOGFONTW> change_message_font(const FontDescription& description)
{
    NONCLIENTMETRICSW metrics{};
    metrics.cbSize = sizeof metrics;
    if (!SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics, 0))
        return std::nullopt;
    LOGFONTW font = metrics.lfMessageFont;
    if (!description.face_name.empty())
        set_face_name(font, description.face_name);
    set_unless_zero(font.lfHeight, limit_height(description.height));
    set_unless_zero(font.lfWeight, description.weight);
    set_unless_zero(font.lfEscapement, description.escapement);
    set_unless_zero(font.lfQuality, description.quality);
    set_unless_zero(font.lfItalic, description.italic);
    set_unless_zero(font.lfUnderline, description.underline);
    set_unless_zero(font.lfStrikeOut, description.strike_out);
    return font;
}

} // namespace

std::wstring FontDescription::cache_key() const
{
    return FormatText(L"|%s|%d|%d|%d|%d|%d|%d|%d", face_name.c_str(), height, weight, escapement, quality, italic,
                      underline, strike_out);
}

FontDescription describe_font(HFONT font)
{
    LOGFONTW found{};
    if (!font || !GetObjectW(font, sizeof found, &found))
        return {};
    return {.face_name = std::wstring(found.lfFaceName, wcsnlen(found.lfFaceName, LF_FACESIZE)),
            .height = found.lfHeight,
            .weight = found.lfWeight,
            .escapement = found.lfEscapement,
            .quality = found.lfQuality,
            .italic = found.lfItalic,
            .underline = found.lfUnderline,
            .strike_out = found.lfStrikeOut};
}

int font_height_from_points(int points)
{
    return limit_height(-(int64_t(points) * 96 / 72));
}

HFONT ThreadCacheScope::get_font(const FontDescription& description) const
{
    const std::wstring key = description.cache_key();
    if (const GdiObjectPtr* const cached = find(key))
        return cached->get();
    const std::optional<LOGFONTW> font = change_message_font(description);
    return font ? insert(key, GdiObjectPtr(CreateFontIndirectW(&*font))).get() : nullptr;
}

HFONT create_font(GdiObjectPtr& holder, std::wstring_view faceName, int points, int weight, bool italic)
{
    LOGFONTW font{};
    font.lfHeight = font_height_from_points(points);
    font.lfWeight = weight;
    font.lfItalic = italic;
    set_face_name(font, faceName);
    holder.reset(CreateFontIndirectW(&font));
    return holder.get();
}

} // namespace ZRILibrary
