#include "common/zri/app/zri_thread_controller.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/zri_message_loop.h"
#include "common/zri/signals/zri_messages.h"

#include <algorithm>

namespace ZRILibrary {

ThreadController::~ThreadController()
{
    if (!m_workers.empty())
        LOG(WARN, L"ZRI: unfinished worker threads left: " << m_workers.size());
    wait_all();
}

bool ThreadController::start(zri::signals::SignalBatchPtr batch)
{
    if (m_stopping)
        return false;
    std::packaged_task<LONG()> run([batch = std::move(batch)]() mutable {
        const zri::signals::SignalBatchPtr released = std::move(batch); // released before completion is reported
        return released->call();
    });
    Worker& worker = m_workers.emplace_back();
    worker.result = run.get_future();
    try {
        worker.thread = std::thread([run = std::move(run), window = m_window]() mutable {
            run();
            PostMessageW(window, WM_ZRI_MESSAGE, 0, ZRM_WORKER_FINISHED);
        });
        return true;
    } catch (...) {
        LogCurrentException(L"ZRILibrary::ThreadController::start");
        m_workers.pop_back();
        return false;
    }
}

void ThreadController::remove_finished()
{
    if (m_stopping)
        return;
    std::erase_if(m_workers, [](Worker& worker) {
        if (!worker.HasFinished())
            return false;
        worker.thread.join();
        try {
            worker.result.get();
        } catch (...) {
            LogCurrentException(L"ZRILibrary::ThreadController::remove_finished");
        }
        return true;
    });
}

void ThreadController::wait_all()
{
    m_stopping = true;
    for (Worker& worker : m_workers) {
        wait_processing_sent_messages(worker.result);
        worker.thread.join();
        try {
            HRX hr = HRESULT(worker.result.get());
        } catch (...) {
            LogCurrentException(L"ZRILibrary::ThreadController::wait_all");
        }
    }
    m_workers.clear();
}

} // namespace ZRILibrary
