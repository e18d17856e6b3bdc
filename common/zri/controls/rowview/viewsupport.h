#pragma once
// What the list views and the tree view have in common, besides their rows, their templates and their status bar.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <functional>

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
// Prepares an item that is added to a window that may be disabled.
void init_new_item(ZriControlBase& control, const ItemPtr& item);

} // namespace ZRILibrary
