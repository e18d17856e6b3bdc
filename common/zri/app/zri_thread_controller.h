#pragma once
// Runs each signal on its own worker thread. Only the thread that owns the controller may call it. A finished worker
// notifies the controller's window by WM_ZRI_MESSAGE with ZRM_WORKER_FINISHED.

#include "common/zri/zri_signals_batch.h"

#include <deque>
#include <future>
#include <thread>

namespace ZRILibrary {

class ThreadController {
public:
    explicit ThreadController(HWND window) : m_window(window) {}
    ~ThreadController(); // waits for the remaining workers
    ThreadController(const ThreadController&) = delete;
    ThreadController& operator=(const ThreadController&) = delete;

    // Returns false if the signal will not run.
    bool start(zri::signals::SignalBatchPtr batch);
    void remove_finished();
    // Stops accepting signals and waits for the running workers. They may send to this thread's windows meanwhile.
    void wait_all();
    size_t count() const { return m_workers.size(); }

private:
    struct Worker {
        std::thread thread;
        std::future<LONG> result;

        bool HasFinished() const { return result.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }
    };

    const HWND m_window;
    bool m_stopping = false;
    std::deque<Worker> m_workers;
};

} // namespace ZRILibrary
