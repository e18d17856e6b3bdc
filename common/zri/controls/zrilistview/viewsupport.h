#pragma once
// What the list views and the tree view have in common, besides their templates and their status bar.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <functional>
#include <string>

namespace ZRILibrary {

// The property "styles". A tree view knows only expand_on_click and no_status_bar.
namespace ViewStyle {
constexpr uint32_t sort_ascending = 0x10;
constexpr uint32_t sort_descending = 0x20;
constexpr uint32_t expand_on_click = 0x40; // otherwise a double click expands a row
constexpr uint32_t no_expand = 0x200;
constexpr uint32_t no_status_bar = 0x400;
constexpr uint32_t no_column_header = 0x4000;
constexpr uint32_t no_sort_header = 0x8000;
} // namespace ViewStyle

// Raises a view's "list_item_selection_changed" once a burst of changes is over, with the row that is current then.
// It must be a member of that view.
class SelectionSignal {
public:
    void Schedule(ZriControlBase& view, std::function<int32_t()> currentRow);

private:
    uint32_t m_latestChange = 0;
};

// Moves the window of a view's header, rows or status bar. Does nothing before the window exists.
void place_view_window(const ZriControlBase& control, const RECT& rect, bool shown);
// Scrolls up or down as little as possible. Of a row that is higher than the view, the top is shown.
void scroll_row_into_view(ZriControlBase& control, const RECT& row, LONG viewHeight);
void invalidate_row(const ZriControlBase& control, const RECT& row); // `row` is not scrolled; its whole width is taken
// Call this after scrolling the pixels and before placing items: the windows in them are placed by the position of the
// bars, which ScrollSupport sets last.
void set_bar_positions(const ZriControlBase& control);
// After scrolling: moves the hover to the row that has come under the pointer.
void follow_pointer(ZriControlBase& control);
// Makes the wheel and the arrows of both bars move by the distance between two rows.
void scroll_by_rows(ZriControlBase& control, LONG pitch);
// What can have changed in the items of a row since they were filled: texts, checks and the values of hosted controls.
std::wstring row_input(const ZRItem& row);
// Whether a row must keep its items out of view: they have the keyboard focus, or are not as they were filled.
bool is_row_in_use(const ZRItem& row, const std::wstring& inputAsFilled);
// Exchanges the item's look with `look`, which may be empty. A second call undoes the first.
void exchange_look(const ItemPtr& item, const ItemPtr& look);

} // namespace ZRILibrary
