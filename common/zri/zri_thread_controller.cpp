#include "common/zri/zri_thread_controller.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/zri_message_loop.h"
#include "common/zri/zri_messages.h"

#include <algorithm>

namespace ZRILibrary {

ThreadController::~ThreadController()
{
    if (!m_workers.empty())
        LOG(WARN, L"ZRI: unfinished worker threads left: " << m_workers.size());
    for (Worker& worker : m_workers)
        worker.thread.join();
}

bool ThreadController::start(zri::signals::SignalBatchPtr batch)
{
    if (m_stopping)
        return false;
    std::packaged_task<LONG()> run([batch = std::move(batch)]() mutable {
        const zri::signals::SignalBatchPtr released = std::move(batch); // before anybody hears of the end
        return released->call();
    });
    std::future<LONG> result = run.get_future();
    try {
        std::thread thread([run = std::move(run), window = m_window]() mutable {
            run();
            PostMessageW(window, WM_ZRI_MESSAGE, 0, ZRM_WORKER_FINISHED);
        });
        m_workers.push_back({std::move(thread), std::move(result)});
        return true;
    } catch (...) {
        LogCurrentException(L"ZRILibrary::ThreadController::start");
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
    answer_messages_until([this] { return std::ranges::all_of(m_workers, &Worker::HasFinished); });
    for (Worker& worker : m_workers) {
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
