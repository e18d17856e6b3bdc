// Keeps the scroll bars of a multi-line edit in step with its text.

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/loader/scoped_value.h"
#include "common/zri/zritem.h"
#include "platform/editwindow.h"

namespace ZRILibrary {

namespace {

constexpr LONG overflow_height = 10; // any height beyond the view makes the layout show the vertical bar

// One axis of the text, in lines or in character columns.
struct ScrollMetrics {
    int total = 0;
    int first_visible = 0;
    int visible = 0;
};

ScrollMetrics measure_lines(const EditWindow& edit, const RECT& view)
{
    const int count = edit.GetLineCount();
    if (count <= 1)
        return {.total = count, .visible = 1};
    // Points have 16 bits, and wrap around far down in a long text. Their difference is right all the same.
    const int height = int16_t(edit.GetPoint(edit.GetLineStart(1)).y - edit.GetPoint(0).y);
    return {.total = count,
            .first_visible = edit.GetFirstVisibleLine(),
            .visible = height > 0 ? rect_height(view) / height : count};
}

// Visits every line. The column width is that of the first character in the first line with at least two characters.
ScrollMetrics measure_columns(const EditWindow& edit, const RECT& view)
{
    ScrollMetrics columns;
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
            columns.first_visible = std::max(-left / width, 0);
            columns.visible = rect_width(view) / width;
        }
    }
    return columns;
}

ScrollMetrics measure(const ZriControlBase& control, int bar)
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
    push_scroll_state(SB_VERT);
    push_scroll_state(SB_HORZ);
}

void CSimpleEditCtrl::push_scroll_state(int bar)
{
    const auto control = m_scroll.bar(bar);
    const ItemPtr item = get_scrollbar_item(bar);
    if (!control || !item || !item->is_visible() || m_syncingBar[bar])
        return;
    const ScopedValue syncing(m_syncingBar[bar], true);
    const ScrollMetrics metrics = measure(*this, bar);
    control->set_line_step(1);
    control->set_page(metrics.visible);
    control->set_content_size(metrics.total);
    control->set_position(metrics.first_visible);
}

void CSimpleEditCtrl::SetScrollPos_slot(int32_t bar, int32_t position, bool /*redraw*/)
{
    if ((bar != SB_VERT && bar != SB_HORZ) || m_syncingBar[bar])
        return;
    const ScopedValue syncing(m_syncingBar[bar], true);
    const ScrollMetrics metrics = measure(*this, bar);
    const int distance = std::clamp(position, 0, metrics.total) - metrics.first_visible;
    EditWindow(get_hwnd()).ScrollLines(bar == SB_HORZ ? distance : 0, bar == SB_VERT ? distance : 0);
}

bool CSimpleEditCtrl::has_hidden_lines(const RECT& rect) const
{
    const ScrollMetrics lines = measure_lines(EditWindow(get_hwnd()), rect);
    return lines.visible < lines.total && lines.first_visible + lines.visible > 0;
}

RECT CSimpleEditCtrl::calc_layout_for(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom + (has_hidden_lines(rect) ? overflow_height : 0)};
}

} // namespace ZRILibrary
