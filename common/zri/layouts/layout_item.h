#pragma once
// What a layout knows of an item: the item's own settings (ZRItemLayout), and the record that a layout pass works on
// (LayoutItem). The item list fills the records and copies the resulting rectangles back.

#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_forward.h"

#include <string_view>

namespace ZRILibrary {

// The bits of ZRItemLayout::flags.
namespace layout_flag {
// An item with a resize rule follows the growth of its container; only the size and move layouts touch it.
constexpr uint16_t size_x = 0x1;
constexpr uint16_t size_y = 0x2;
constexpr uint16_t move_x = 0x4;
constexpr uint16_t move_y = 0x8;
constexpr uint16_t resize_rules = size_x | size_y | move_x | move_y;

constexpr uint16_t left = 0x10;
constexpr uint16_t top = 0x20;
constexpr uint16_t right = 0x40;
constexpr uint16_t bottom = 0x80;
constexpr uint16_t fill = left | top | right | bottom;
constexpr uint16_t fill_free = 0x100; // docking: take the fill-free area in place of the free area
constexpr uint16_t hcenter = 0x800;
constexpr uint16_t vcenter = 0x1000;
constexpr uint16_t center = hcenter | vcenter;
constexpr uint16_t alignment = fill | center;

// Set by Layout::prepare_items on the records, never by a document.
constexpr uint16_t fixed_width = 0x200;
constexpr uint16_t fixed_height = 0x400;
} // namespace layout_flag

// A percentage from 0 to 100 as a share of 65535.
using Percent = uint16_t;
constexpr Percent hundred_percent = 0xFFFF;

Percent from_percent(unsigned percent); // more than 100 counts as 100
double to_percent(Percent value);       // rounded to two decimals

struct Margins {
    uint8_t left = 0;
    uint8_t top = 0;
    uint8_t right = 0;
    uint8_t bottom = 0;

    // Keeps the low 8 bits of each side.
    static constexpr Margins from_rect(const RECT& sides)
    {
        return {uint8_t(sides.left), uint8_t(sides.top), uint8_t(sides.right), uint8_t(sides.bottom)};
    }
    constexpr RECT to_rect() const { return {left, top, right, bottom}; }
    constexpr bool is_empty() const { return !(left | top | right | bottom); }
    bool operator==(const Margins&) const = default;
};

// The layout settings of one item. Layouts only read them.
struct ZRItemLayout {
    uint16_t flags = 0; // layout_flag
    RECT rect{};        // as designed, relative to the container; the width and the height may be unset_size
    SIZE min{};         // 0: no limit
    SIZE max{};
    // The share of the container's growth that each resize rule takes.
    Percent size_x = hundred_percent;
    Percent size_y = hundred_percent;
    Percent move_x = hundred_percent;
    Percent move_y = hundred_percent;
    // For grids, rows and columns.
    uint8_t row_span : 4 = 1;
    uint8_t col_span : 4 = 1;
    uint16_t hstretch = 0; // a document sets up to 15
    uint16_t vstretch = 0;
    Margins margins; // kept free around the item when it is aligned
};

// Adds resize rules such as "SizeX%50,MoveY" to the block. Unknown names are ignored.
void parse_resizedata(std::wstring_view text, ZRItemLayout& block);

// Reads a list such as "left,vcenter" into `flags`. Returns false, and leaves `flags` alone, if it names nothing.
bool read_alignment_names(std::wstring_view text, uint16_t& flags);

struct LayoutItem;

// Measures the items that take their size from their content. Layouts know nothing else about the content.
class IContentMeasurer {
public:
    // The size of `rect`, with the calculated sides replaced by what the content needs in that rectangle.
    virtual SIZE natural_size(const LayoutItem& record, const RECT& rect) const = 0;
    virtual LONG height_for_width(const LayoutItem& record, LONG width) const = 0;

protected:
    ~IContentMeasurer() = default;
};

// One item during one layout pass. The block and the item must outlive the pass.
struct LayoutItem {
    explicit LayoutItem(const ZRItemLayout& settings)
        : block(&settings)
        , rect(settings.rect)
        , flags(settings.flags)
        , hstretch(settings.hstretch)
        , vstretch(settings.vstretch)
    {
    }

    bool has_any(uint16_t bits) const { return flags & bits; }
    bool has_all(uint16_t bits) const { return (flags & bits) == bits; }
    SIZE natural_size(const RECT& within) const
    {
        return calc_width || calc_height ? measurer->natural_size(*this, within) : rect_size(within);
    }

    const ZRItemLayout* block;
    RECT rect; // each layout of a chain works on what the previous one left here
    uint16_t flags;
    uint16_t hstretch;
    uint16_t vstretch;
    bool visible = true;
    bool calc_width = false;
    bool calc_height = false;
    const IContentMeasurer* measurer = nullptr; // required with calc_width or calc_height
    ZRItem* item = nullptr;                     // for the measurer only
};

// The container of a layout pass.
struct LayoutArea {
    RECT rect{};     // the area to fill
    RECT designed{}; // the container as it was designed: resize rules share out the difference in size
};

// What lies behind the items of a list.
struct Background {
    RECT rect{}; // when it has a size: the canvas that the items were designed for
    ImagePtr image;
    COLORREF color = RGB(0xFF, 0xFF, 0xFF);
    bool arrow_keys_container = false; // the arrow keys move the focus among the items of the list

    bool operator==(const Background& other) const;
};

} // namespace ZRILibrary
