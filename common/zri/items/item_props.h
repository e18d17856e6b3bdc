#pragma once
// What an item looks like: one set of properties, and the masks that select groups of them.
//
//     hover.assign(item.props, CopyOption::color | CopyOption::image);   // copies two groups from `hover`

#include "common/zri/layouts/layout_item.h"
#include "common/zri/markup/copy_options.h"
#include "common/zri/zri_forward.h"
#include "platform/gdi.h"

#include <cstdint>
#include <string>

namespace ZRILibrary {

// What an item draws. Several classes may be combined.
namespace ItemClass {
constexpr uint16_t set = 0; // draws nothing; holds children
constexpr uint16_t picture = 0x1;
constexpr uint16_t text = 0x2;
constexpr uint16_t shape = 0x4;
constexpr uint16_t frame = 0x8;
constexpr uint16_t window_slot = 0x10; // the place of a child window or of a hosted control
constexpr uint16_t not_set = 0x100;    // tree walks do not enter its children
constexpr uint16_t user1 = 0x1000;
constexpr uint16_t user2 = 0x2000;
constexpr uint16_t user3 = 0x4000;
constexpr uint16_t user4 = 0x8000;
} // namespace ItemClass

constexpr UINT DT_ALIGN_TEXT = 0x1000000; // a text option of this library: the item takes the size of its text
constexpr UINT default_text_options = DT_NOCLIP | DT_SINGLELINE;
constexpr COLORREF color_not_set = 0xFFFFFFFF;
constexpr uint8_t default_frame_width = 1;
constexpr int32_t item_flag_text_tooltip = 0x8000; // in `flags`: a text that does not fit is shown as a tooltip

struct ZRItemProps {
    // Copies the groups of `mask` from this set into `target`. Values that are empty or at their default are skipped
    // unless the mask has CopyOption::empty. The focus margin belongs to no group and is copied with every mask.
    void assign(ZRItemProps& target, uint16_t mask) const;
    // Returns the groups in which `other` differs from this set.
    uint16_t diff(const ZRItemProps& other) const;

    LONG width() const { return rect.right - rect.left; }
    LONG height() const { return rect.bottom - rect.top; }

    std::wstring text;    // of a picture: the name of its image
    ImagePtr image;       // shared with every item that shows the same picture
    HFONT font = nullptr; // owned by the thread's font cache
    RECT rect{};          // in the coordinates of the control
    COLORREF color = color_not_set;
    UINT text_options = default_text_options;
    int32_t flags = 0;    // free for layouts; a change raises "onflagschange"
    Margins focus_margin; // how far the keyboard-focus mark lies outside the item
    uint16_t item_class = ItemClass::set;
    int16_t angle = 0;                         // of the image, in degrees
    uint8_t transparency = UINT8_MAX;          // the alpha: the maximum is opaque
    uint8_t frame_width = default_frame_width; // 0 to 15
    bool clip = false;                         // the children are clipped to the rectangle, or to the ellipse
    bool scale = false;
    bool ellipse = false;
};

} // namespace ZRILibrary
