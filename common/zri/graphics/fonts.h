#pragma once
// Fonts: those that items share through the thread's cache, and those that a control owns.
//
//     const ThreadCacheScope fonts;
//     item.props.font = fonts.get_font({.face_name = L"Segoe UI", .height = font_height_from_points(11)});

#include "common/zri/app/thread_cache.h"
#include "common/zri/graphics/gdi_scopes.h"

#include <string>
#include <string_view>

namespace ZRILibrary {

// An empty face name, and a number that is 0, leave the value of the system's message font.
struct FontDescription {
    std::wstring face_name; // 31 characters count
    int height = 0;         // as in LOGFONTW: negative for the size of the letters in pixels
    int weight = FW_NORMAL;
    int escapement = 0;
    int quality = 1;
    int italic = 0;
    int underline = 0;
    int strike_out = 0;

    std::wstring cache_key() const;
    bool operator==(const FontDescription&) const = default;
};

// Returns the default description for a null or stale handle.
FontDescription describe_font(HFONT font);

// Always for 96 dots an inch, whatever the screen has: 10 points give -13.
int font_height_from_points(int points);

// A scope on the thread's font cache. Every item list holds one, so cached fonts live as long as any list.
class ThreadCacheScope : public ThreadCache<GdiObjectPtr> {
public:
    // The cache owns the font; equal descriptions share one. Returns null when the system's font cannot be read.
    HFONT get_font(const FontDescription& description) const;
};

// Replaces the holder's font and returns the new one. 0 points give the system's default height.
HFONT create_font(GdiObjectPtr& holder, std::wstring_view faceName, int points, int weight = FW_NORMAL,
                  bool italic = false);

} // namespace ZRILibrary
