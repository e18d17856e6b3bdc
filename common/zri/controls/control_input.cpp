#include "common/zri/controls/control_input.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_window_base.h"

#include <cwchar>

namespace ZRILibrary {
namespace {

// Without the item that hosts the control.
std::vector<ItemPtr> items_around(const ZriControlBase& control)
{
    const ZriWindowBaseImpl* const window = ZriWindowBaseImpl::from_window(control.get_hwnd());
    return window ? window->get_items()->ancestors(control.get_host_item()) : std::vector<ItemPtr>();
}

} // namespace

bool is_control_enabled(const ZriControlBase& control)
{
    const ItemPtr host = control.get_host_item();
    return IsWindowEnabled(control.get_hwnd()) && (!host || host->is_enabled()) &&
           std::ranges::all_of(items_around(control), &ZRItem::is_enabled);
}

POINT client_to_items(const ZriControlBase& control, POINT point)
{
    const auto addOffsetOf = [&](const ZriControlBase& scrolled) {
        point.x += scrolled.get_scroll_offset().x;
        point.y += scrolled.get_scroll_offset().y;
    };
    addOffsetOf(control);
    if (const ZriWindowBaseImpl* const window = ZriWindowBaseImpl::from_window(control.get_hwnd()))
        addOffsetOf(*window);
    for (const ItemPtr& item : items_around(control))
        if (item->window_control)
            addOffsetOf(*item->window_control);
    return point;
}

POINT cursor_in_items(const ZriControlBase& control)
{
    return client_to_items(control, get_cursor_pos(control.get_hwnd()));
}

std::optional<int64_t> parse_decimal(const std::wstring& text)
{
    constexpr int base = 10;
    wchar_t* end = nullptr;
    const int64_t number = std::wcstoll(text.c_str(), &end, base);
    return end == text.c_str() + text.size() ? std::optional(number) : std::nullopt;
}

} // namespace ZRILibrary
