#include "common/zri/app/zri_message_loop.h"

#include "common/zri/app/zri_app_module.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_signals_utils.h"
#include "platform/process.h"

namespace ZRILibrary {

int run_message_loop(const std::function<bool(const MSG&)>& message_test, const std::function<bool()>& stop_test)
{
    CMessageLoop unregistered;
    CMessageLoop* const registered = get_message_loop(GetCurrentThreadId());
    CMessageLoop& loop = registered ? *registered : unregistered;
    MSG message{};
    while (!stop_test()) {
        if (!loop.RunOnce(message)) {
            PostQuitMessage(int(message.wParam));
            break;
        }
        if (message_test(message))
            break;
    }
    // This loop may have consumed the message that an enclosing loop is waiting for.
    PostMessageW(nullptr, WM_ZRI_MESSAGE, 0, ZRM_WAKE);
    return int(message.wParam);
}

void pump_pending_signal_batches()
{
    run_message_loop([](const MSG&) { return false; }, [] { return !zri::signals::is_signal_pending(); });
}

void process_sent_messages()
{
    MSG ignored;
    PeekMessageW(&ignored, nullptr, WM_ZRI_MESSAGE, WM_ZRI_MESSAGE, PM_NOREMOVE);
}

} // namespace ZRILibrary
