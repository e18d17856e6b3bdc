#include "common/zri/controls/rowview/viewsupport.h"

#include "common/errorhandling/log.h"
#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_async.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_statemgmt.h"

namespace ZRILibrary {

namespace {

constexpr LONG SelectionDelayMilliseconds = 5;

} // namespace

void SelectionSignal::Schedule(ZriControlBase& view, std::function<int32_t()> currentRow)
{
    auto raise = [this, weakView = view.weak_from_this(), change = ++m_latestChange, row = std::move(currentRow)] {
        const ControlPtr sender = weakView.lock();
        if (!sender)
            return;
        if (change != m_latestChange) {
            LOG(DBG3, L"    Skip selection changed: " << change);
            return;
        }
        LOG(DBG3, L"    Do selection changed: " << change);
        zri::signals::emit_signal<int32_t>(sender.get(), L"list_item_selection_changed", row());
    };
    AsyncTask(OnUiThread, SelectionDelayMilliseconds, std::move(raise)).start();
}

void place_view_window(const ZriControlBase& control, const RECT& rect, bool shown)
{
    if (control.is_window())
        SetWindowPos(control.get_hwnd(), nullptr, rect.left, rect.top, rect_width(rect), rect_height(rect),
                     SWP_NOZORDER | SWP_NOACTIVATE | (shown ? SWP_SHOWWINDOW : SWP_HIDEWINDOW));
}

void init_new_item(ZriControlBase& control, const ItemPtr& item)
{
    control.init_item(item);
    if (!IsWindowEnabled(control.get_hwnd()))
        apply_disabled_state_item(item, true);
}

} // namespace ZRILibrary
