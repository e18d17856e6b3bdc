#include "general/componentslib/cominitializer.h"

#include "general/componentslib/objectmodel/tracedoperation.h"
#include "general/datalayer/nodedump.h"
#include "platform/process.h"

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

namespace {

const ComponentRegistration registration("{C1AF310A-6AB5-4910-9F46-EE2EC8FB1C77}"_guid,
                                         &CComponentObject<CComInitializer>::CreateInstance);

} // namespace

// Runs tasks one after the other on a thread that lives as long as this object.
class CComInitializer::ApartmentThread {
public:
    ApartmentThread() : m_thread([this] { RunTasks(); }) {}

    ~ApartmentThread()
    {
        {
            const std::lock_guard lock(m_mutex);
            m_stopped = true;
        }
        m_changed.notify_all();
        m_thread.join();
    }

    // Waits for the task and rethrows its exception.
    void Run(const std::function<void()>& body)
    {
        std::packaged_task<void()> task(body);
        std::future<void> done = task.get_future();
        {
            const std::lock_guard lock(m_mutex);
            m_tasks.push_back(std::move(task));
        }
        m_changed.notify_all();
        done.get();
    }

private:
    void RunTasks()
    {
        std::unique_lock lock(m_mutex);
        for (;;) {
            m_changed.wait(lock, [this] { return m_stopped || !m_tasks.empty(); });
            if (m_tasks.empty())
                return;
            std::packaged_task<void()> task = std::move(m_tasks.front());
            m_tasks.pop_front();
            lock.unlock();
            task();
            lock.lock();
        }
    }

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<std::packaged_task<void()>> m_tasks;
    bool m_stopped = false;
    std::thread m_thread; // must be last: the thread uses all other members
};

// COM is initialised for as long as this object lives.
class CComInitializer::ApartmentGuard {
public:
    // If `thread` is null, initialises the calling thread.
    ApartmentGuard(std::unique_ptr<ApartmentThread> thread, uint32_t concurrencyMode) : m_thread(std::move(thread))
    {
        Run([&] {
            m_threadId = GetCurrentThreadId();
            LOG(DBG, L"Initializing COM");
            HRX hr = CoInitializeEx(concurrencyMode);
        });
    }

    ~ApartmentGuard()
    {
        Run([this] {
            const DWORD current = GetCurrentThreadId();
            if (current != m_threadId) {
                LOG(ERR, L"Wrong thread for CoUninitialize: current=" << current << L" expected=" << m_threadId);
                return;
            }
            LOG(DBG, L"Uninitializing COM");
            CoUninitialize();
        });
    }

    void InitializeSecurity(uint32_t authenticationLevel, uint32_t impersonationLevel, uint32_t capabilities)
    {
        Run([&] {
            LOG(DBG, L"Initializing COM Security (AuthnLevel=" << authenticationLevel << L" ImpLevel="
                                                               << impersonationLevel << L" Cap=" << capabilities
                                                               << L")");
            HRX hr = CoInitializeSecurity(authenticationLevel, impersonationLevel);
        });
    }

private:
    void Run(const std::function<void()>& task)
    {
        if (m_thread)
            m_thread->Run(task);
        else
            task();
    }

    const std::unique_ptr<ApartmentThread> m_thread;
    DWORD m_threadId = 0;
};

CComInitializer::CComInitializer() = default;
CComInitializer::~CComInitializer() = default;

HRESULT CComInitializer::Configure(IHVNode* configuration)
{
    return TracedOperation(L"CComInitializer::Configure", [&] {
        LOG(DBG, L"Config: " << HVNodeDump(configuration));
        const HVNodePtr node(configuration);
        if (!node.GetBoolAttributeOr(L"InitializeCOM", false))
            return;
        const bool ownThread = !node.GetBoolAttributeOr(L"DontSpawnThread", false);
        auto guard = std::make_unique<ApartmentGuard>(ownThread ? std::make_unique<ApartmentThread>() : nullptr,
                                                      node.GetULongAttributeOr(L"ConcurrencyMode", 0));
        if (node.GetBoolAttributeOr(L"InitializeCOMSecurity", false))
            guard->InitializeSecurity(node.GetULongAttributeOr(L"SecAuthnLevel", 0),
                                      node.GetULongAttributeOr(L"SecImpLevel", 2),
                                      node.GetULongAttributeOr(L"SecCapabilities", 8));
        m_guard = std::move(guard);
    });
}

void CComInitializer::FinalRelease()
{
    const TraceScope trace(DBG, L"CComInitializer::FinalRelease");
    m_guard.reset();
}
