#include "common/zri/zri_message_loop.h"

#include "common/zri/zri_app_module.h"
#include "common/zri/zri_messages.h"
#include "common/zri/zri_signals_utils.h"
#include "platform/sync.h"

#include <optional>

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
    return int(message.wParam);
}

void pump_pending_signal_batches()
{
    run_message_loop([](const MSG&) { return false; }, [] { return !zri::signals::is_signal_pending(); });
}

void answer_messages_until(const std::function<bool(const MSG&)>& last)
{
    std::optional<int> exitCode; // WM_QUIT comes whatever is asked for; it is for another loop
    MSG message;
    do {
        if (GetMessageW(&message, nullptr, WM_ZRI_MESSAGE, WM_ZRI_MESSAGE))
            DispatchMessageW(&message);
        else
            exitCode = int(message.wParam);
    } while (!last(message));
    if (exitCode)
        PostQuitMessage(*exitCode);
}

} // namespace ZRILibrary
