// The scroll bars of a multi-line edit. The system edit owns the position of its text, and the bars ask it.

#include "common/zri/app/scoped_value.h"
#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/zritem.h"
#include "platform/editwindow.h"

namespace ZRILibrary {

namespace {

constexpr LONG overflow_height = 10; // any height beyond the view makes the layout show the vertical bar

ScrollAxis measure_lines(const EditWindow& edit, const RECT& view)
{
    const int count = edit.GetLineCount();
    if (count <= 1)
        return {.total = count, .page = 1, .line = 1};
    // Points have 16 bits, and wrap around far down in a long text. Their difference is right all the same.
    const int height = int16_t(edit.GetPoint(edit.GetLineStart(1)).y - edit.GetPoint(0).y);
    return {.position = edit.GetFirstVisibleLine(),
            .total = count,
            .page = height > 0 ? rect_height(view) / height : count,
            .line = 1};
}

// Visits every line. The column width is that of the first character in the first line with at least two characters.
ScrollAxis measure_columns(const EditWindow& edit, const RECT& view)
{
    ScrollAxis columns{.line = 1};
    int width = 0;
    for (int line = 0, count = edit.GetLineCount(); line < count; ++line) {
        const int start = edit.GetLineStart(line);
        const int length = edit.GetLineLength(start);
        columns.total = std::max(columns.total, length);
        if (width != 0 || length < 2)
            continue;
        const LONG left = edit.GetPoint(start).x;
        width = edit.GetPoint(start + 1).x - left;
        if (width > 0) {
            columns.position = std::max(-left / width, 0);
            columns.page = rect_width(view) / width;
        }
    }
    return columns;
}

ScrollAxis measure(const ZriControlBase& control, int bar)
{
    return (bar == SB_VERT ? measure_lines : measure_columns)(EditWindow(control.get_hwnd()),
                                                              control.get_client_rect());
}

} // namespace

void CSimpleEditCtrl::create_scrollbars()
{
    if (get_style() & ES_MULTILINE)
        SimpleEditControlBase::create_scrollbars();
}

void CSimpleEditCtrl::update_scrollbars()
{
    if (!get_scrollbar_layer() || m_updatingScrollbars)
        return;
    const ScopedValue updating(m_updatingScrollbars, true); // a bar that comes or goes resizes the text
    SimpleEditControlBase::update_scrollbars();
    show_text_position(SB_VERT);
    show_text_position(SB_HORZ);
}

void CSimpleEditCtrl::show_text_position(int bar)
{
    if (const auto control = m_scroll.bar(bar))
        control->show_position();
}

// Measuring takes time, so it is left out for a hidden bar.
ScrollAxis CSimpleEditCtrl::GetScrollAxis(int bar) const
{
    const ItemPtr item = get_scrollbar_item(bar);
    return item && item->is_visible() ? measure(*this, bar) : ScrollAxis();
}

void CSimpleEditCtrl::SetScrollPos_slot(int32_t bar, int32_t position, bool /*redraw*/)
{
    if (bar != SB_VERT && bar != SB_HORZ)
        return;
    const ScrollAxis axis = measure(*this, bar);
    const int distance = std::clamp(position, 0, axis.total) - axis.position;
    EditWindow(get_hwnd()).ScrollLines(bar == SB_HORZ ? distance : 0, bar == SB_VERT ? distance : 0);
}

bool CSimpleEditCtrl::has_hidden_lines(const RECT& rect) const
{
    const ScrollAxis lines = measure_lines(EditWindow(get_hwnd()), rect);
    return lines.page < lines.total && lines.position + lines.page > 0;
}

RECT CSimpleEditCtrl::calc_layout_for(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom + (has_hidden_lines(rect) ? overflow_height : 0)};
}

} // namespace ZRILibrary
