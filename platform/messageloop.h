#pragma once
// The message loop of a thread, with those who look at messages before the windows do, and the register of all loops.
//
// A loop, its filters and its idle handlers belong to the thread that runs it. Only CAppModule is for any thread.

#include "platform/handlerlist.h"
#include "platform/messages.h"

#include <map>
#include <mutex>

// Sees every message of the loop before its window does. TRUE: the message ends here.
class CMessageFilter {
public:
    virtual ~CMessageFilter() = default;
    virtual BOOL PreTranslateMessage(MSG* message) = 0;
};

// Called while no message waits. TRUE: there is more to do.
class CIdleHandler {
public:
    virtual ~CIdleHandler() = default;
    virtual BOOL OnIdle() = 0;
};

// Filters and idle handlers may add and remove anybody while they are called, themselves too. What they throw is
// reported and counts as FALSE.
class CMessageLoop {
public:
    BOOL AddMessageFilter(CMessageFilter* filter) { return m_filters.Add(filter); }
    BOOL RemoveMessageFilter(CMessageFilter* filter) { return m_filters.Remove(filter); }
    BOOL RemoveMessageFilters() { return m_filters.Clear(); }
    BOOL AddIdleHandler(CIdleHandler* handler) { return m_idleHandlers.Add(handler); }
    BOOL RemoveIdleHandler(CIdleHandler* handler) { return m_idleHandlers.Remove(handler); }
    BOOL RemoveIdleHandlers() { return m_idleHandlers.Clear(); }

    // Until WM_QUIT; answers the exit code.
    int Run();
    // One step, for loops that end on a condition of their own: idle work while nothing waits, then the next message
    // on its way through the filters to its window. FALSE for WM_QUIT, with the exit code in wParam. An inner loop
    // posts that again (PostQuitMessage), so that the outer one ends too.
    BOOL RunOnce(MSG& message);

    // Asks the filters, the last added first. TRUE: one has taken the message.
    BOOL PreTranslateMessage(MSG* message);

private:
    bool WorkIdly();

    HandlerList<CMessageFilter> m_filters;
    HandlerList<CIdleHandler> m_idleHandlers;
    bool m_idleDue = true;
};

// The program's loops by thread, and the module with its resources. Before Init and after Term everything answers FALSE
// or null. Loops belong to those who made them.
class CAppModule {
public:
    HRESULT Init(struct Module* resources);
    void Term();
    BOOL IsReady() const;

    BOOL AddMessageLoop(CMessageLoop* loop); // of the calling thread; FALSE when it has one
    BOOL RemoveMessageLoop();
    CMessageLoop* GetMessageLoop(DWORD thread) const;
    Module* GetResourceInstance() const;

private:
    mutable std::mutex m_lock;
    bool m_ready = false;
    Module* m_resources = nullptr;
    std::map<DWORD, CMessageLoop*> m_loops;
};
