#include "common/zri/app/zri_delayed_signals.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/zri_signals_utils.h"
#include "platform/neverdestroyed.h"
#include "platform/window.h"

#include <map>
#include <mutex>

using zri::signals::SignalBatchPtr;

namespace {

// Keyed by timer id, which is unique in the process.
class DelayedSignals {
public:
    bool store_timeout_signal(UINT_PTR timer, SignalBatchPtr batch)
    {
        std::lock_guard lock(m_lock);
        return m_batches.try_emplace(timer, std::move(batch)).second;
    }

    SignalBatchPtr take_timeout_signal(UINT_PTR timer)
    {
        std::lock_guard lock(m_lock);
        const auto node = m_batches.extract(timer);
        return node ? std::move(node.mapped()) : nullptr;
    }

    void Clear()
    {
        std::map<UINT_PTR, SignalBatchPtr> released; // released after the lock: batches may own anything
        std::lock_guard lock(m_lock);
        released.swap(m_batches);
    }

private:
    std::mutex m_lock;
    std::map<UINT_PTR, SignalBatchPtr> m_batches;
};

DelayedSignals& Delayed()
{
    static NeverDestroyed<DelayedSignals> signals;
    return *signals;
}

void SignalTimeOutProc(HWND, UINT, UINT_PTR timer, DWORD)
{
    const TraceScope trace(DBG2, L"ZRI: SignalTimeOutProc");
    KillTimer(nullptr, timer);
    SignalBatchPtr batch = Delayed().take_timeout_signal(timer);
    if (!batch) {
        LOG(WARN, L"ZRI: posted with timeout signal not found (eventId: " << timer << L")");
        return;
    }
    // If the application is quitting and the thread has no message window, the batch is returned and dropped.
    ForwardSignal(std::move(batch), ZRILibrary::get_current_thread_message_window());
}

} // namespace

void ZRILibrary::delay_signal(SignalBatchPtr batch, UINT milliseconds)
{
    LOG(DBG2, L"ZRI: post signal \"" << batch->name() << L"\" with time out " << milliseconds);
    const UINT_PTR timer = SetTimer(nullptr, 0, milliseconds, SignalTimeOutProc);
    Delayed().store_timeout_signal(timer, std::move(batch));
}

void ZRILibrary::clear_delayed_signals()
{
    Delayed().Clear();
}

SignalBatchPtr ForwardSignal(SignalBatchPtr batch, HWND fallback)
{
    const TraceScope trace(DBG2, L"ZRI: ForwardSignal");
    const HWND target = batch->target_window() ? batch->target_window() : fallback;
    if (!target)
        return batch;
    if (!IsWindow(target))
        LOG(WARN, L"ZRI: signal target message is not a window " << static_cast<const void*>(target));
    zri::signals::hand_to_window(std::move(batch), target);
    return nullptr;
}
