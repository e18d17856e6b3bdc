#include "common/zri/zri_signals_utils.h"

#include "common/errorhandling/errorhandling.h"

namespace zri::signals {

SignalBatchPtr adopt_signal(LPARAM lParam)
{
    return SignalBatchPtr(reinterpret_cast<SignalBatchBase*>(lParam));
}

LONG hand_to_window(SignalBatchPtr batch, HWND window)
{
    [[maybe_unused]] static const bool hooked = [] {
        SetUndeliveredMessageHook(WM_ZRI_SIGNAL, [](const MSG& message) { adopt_signal(message.lParam); });
        return true;
    }();
    if (!window)
        return S_FALSE;
    const LPARAM lParam = reinterpret_cast<LPARAM>(batch.get());
    LRESULT result = S_OK;
    const bool handed = batch->is_posted() ? PostMessageW(window, WM_ZRI_SIGNAL, 0, lParam)
                                           : TrySendMessage(window, WM_ZRI_SIGNAL, 0, lParam, &result);
    if (!handed)
        return S_FALSE;
    (void)batch.release(); // the receiver owns it, and may already have destroyed it
    return LONG(result);
}

LONG CallSignal(SignalBatchPtr batch)
{
    try {
        return batch->call();
    } catch (const HRX& error) {
        LogFailed(L"zri::signals::CallSignal", error);
        return error.GetCode();
    } catch (...) {
        LogCurrentException(L"zri::signals::CallSignal");
        return S_FALSE;
    }
}

LONG ProcessZriSignalBatchMessage(LPARAM lParam, void* object)
{
    SignalBatchPtr batch = adopt_signal(lParam);
    if (!batch)
        return S_FALSE;
    batch->set_receiver(object);
    return CallSignal(std::move(batch));
}

bool is_signal_pending()
{
    MSG message;
    return PeekMessageW(&message, nullptr, WM_ZRI_SIGNAL, WM_ZRI_SIGNAL, PM_NOREMOVE) != FALSE;
}

} // namespace zri::signals
