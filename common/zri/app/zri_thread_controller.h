#pragma once
// Runs each signal on a thread of its own. All operations belong to the one thread that owns the controller; each
// worker that ends tells the controller's window, by WM_ZRI_MESSAGE with ZRM_WORKER_FINISHED.

#include "common/zri/zri_signals_batch.h"

#include <deque>
#include <future>
#include <thread>

namespace ZRILibrary {

class ThreadController {
public:
    explicit ThreadController(HWND window) : m_window(window) {}
    ~ThreadController(); // waits for workers that are left
    ThreadController(const ThreadController&) = delete;
    ThreadController& operator=(const ThreadController&) = delete;

    // False: the signal will not run.
    bool start(zri::signals::SignalBatchPtr batch);
    void remove_finished();
    // Starts no more and waits for the rest. Workers may send to windows of this thread meanwhile.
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
