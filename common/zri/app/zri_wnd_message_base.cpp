#include "common/zri/app/zri_wnd_message_base.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/zri_delayed_signals.h"
#include "common/zri/zri_signals_utils.h"

namespace ZRILibrary {

BOOL CWndMessageBase::ProcessWindowMessage(HWND, UINT message, WPARAM, LPARAM lParam, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_SIGNAL, [&] { return OnZriSignal(zri::signals::adopt_signal(lParam)); });
    handlers.On(WM_ZRI_QUERY_MESSAGE_WINDOW, [] { return TRUE; });
    return handlers.Handled();
}

LONG CWndMessageBase::OnZriSignal(zri::signals::SignalBatchPtr batch)
{
    const TraceScope trace(DBG2, L"ZRI: ZRILibrary::CWndMessageBase::OnZriSignal");
    if (!batch)
        return S_FALSE;
    if (const LONG timeOut = batch->take_time_out(); timeOut > 0) {
        delay_signal(std::move(batch), UINT(timeOut));
        return S_OK;
    }
    if (batch->target_window() != GetWindowHandle())
        batch = ForwardSignal(std::move(batch), nullptr);
    return batch ? CallSignal(std::move(batch)) : S_OK;
}

} // namespace ZRILibrary
