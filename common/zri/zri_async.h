#pragma once
// Asynchronous calls: a function that runs later, on the UI thread or off it.
//
//     ZRILibrary::AsyncTask(ZRILibrary::OnUiThread, 5, [view = weak_from_this()] { ... }).start();

#include "common/zri/zri_signals_batch.h"

#include <functional>
#include <memory>

namespace zri {
class FuncWrapper;
}

namespace ZRILibrary {

enum AsyncTaskMode { OnUiThread = 1, OnWorkerThread = 2 };

// The task may be destroyed before its function runs. The thread that created it receives ZRM_WAKE after each run, so
// that a waiting loop can recheck its condition. Exceptions from the function are logged.
class AsyncTask final : public SignalBatchBase {
public:
    AsyncTask(AsyncTaskMode mode, LONG timeOut, std::function<void()> callable);

    // Each call runs the function once. Returns S_FALSE if it will not run because the application is not running.
    LONG start() { return target_window() ? post() : S_FALSE; }

    const std::wstring& name() const override;

protected:
    LONG run() override;
    zri::signals::SignalBatchPtr clone() const override;

private:
    AsyncTask(const AsyncTask&) = default;

    std::shared_ptr<const zri::FuncWrapper> m_wrapper; // shared with every clone
};

} // namespace ZRILibrary
