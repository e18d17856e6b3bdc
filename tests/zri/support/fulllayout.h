#pragma once
// Compares what a control shows with a layout of all of its items, for controls that lay out only what has changed.

#include "common/zri/items/item_list.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_control.h"
#include "common/zri/zritem.h"

#include <gtest/gtest.h>

#include <sstream>

// The places of the items in view, of the scroll bars and of their thumbs, with the scroll position and its limits.
inline std::string DescribeLayout(const ZRILibrary::ZriControlBase& control)
{
    std::ostringstream text;
    const auto add = [&](const RECT& rect) {
        text << rect.left << ',' << rect.top << ',' << rect.right << ',' << rect.bottom << ' ';
    };
    const POINT offset = control.get_scroll_offset();
    const RECT view = ZRILibrary::shifted_rect(control.get_client_rect(), offset.x, offset.y);
    for (const ZRILibrary::ItemPtr& item : *control.get_items()) {
        if (RECT shown{}; IntersectRect(&shown, &view, &item->rect()))
            add(item->rect());
    }
    for (const int bar : {SB_HORZ, SB_VERT}) {
        const ZRILibrary::ItemPtr item = control.get_scrollbar_item(bar);
        const ZRILibrary::ScrollAxis axis = control.GetScrollAxis(bar);
        text << "\nbar " << item->is_visible() << ' ' << axis.position << ' ' << axis.total << ' ' << axis.page << ' ';
        if (item->is_visible()) {
            add(item->rect());
            add(item->window_control->get_items()->find_item(L"thumb")->rect());
        }
    }
    return text.str();
}

inline void ExpectFullLayout(ZRILibrary::ZriControlBase& control)
{
    const std::string layout = DescribeLayout(control);
    control.update_scrollbars();
    EXPECT_EQ(layout, DescribeLayout(control));
}
