#pragma once
// A thread's message loop, its message filters and idle handlers, and the registry of all loops.
//
// A loop, its filters and its idle handlers belong to the thread that runs it. Only CAppModule is thread-safe.

#include "platform/handlerlist.h"
#include "platform/messages.h"

#include <map>
#include <mutex>

// Receives each message of the loop before its window does. Returning TRUE consumes the message.
class CMessageFilter {
public:
    virtual ~CMessageFilter() = default;
    virtual BOOL PreTranslateMessage(MSG* message) = 0;
};

// Called while the queue is empty. Returning TRUE means that there is more idle work.
class CIdleHandler {
public:
    virtual ~CIdleHandler() = default;
    virtual BOOL OnIdle() = 0;
};

// While being called, filters and idle handlers may add or remove any filter or handler, including themselves. An
// exception from one is reported and treated as FALSE.
class CMessageLoop {
public:
    BOOL AddMessageFilter(CMessageFilter* filter) { return m_filters.Add(filter); }
    BOOL RemoveMessageFilter(CMessageFilter* filter) { return m_filters.Remove(filter); }
    BOOL RemoveMessageFilters() { return m_filters.Clear(); }
    BOOL AddIdleHandler(CIdleHandler* handler) { return m_idleHandlers.Add(handler); }
    BOOL RemoveIdleHandler(CIdleHandler* handler) { return m_idleHandlers.Remove(handler); }
    BOOL RemoveIdleHandlers() { return m_idleHandlers.Clear(); }

    // Runs until WM_QUIT and returns the exit code.
    int Run();
    // One iteration, for loops with their own exit condition: does idle work while the queue is empty, then passes the
    // next message through the filters to its window. Returns FALSE for WM_QUIT, with the exit code in wParam. A nested
    // loop must repost it (PostQuitMessage), so that the outer loop exits too.
    BOOL RunOnce(MSG& message);

    // Calls the filters, newest first. Returns TRUE if one consumed the message.
    BOOL PreTranslateMessage(MSG* message);

private:
    bool WorkIdly();

    HandlerList<CMessageFilter> m_filters;
    HandlerList<CIdleHandler> m_idleHandlers;
    bool m_idleDue = true;
};

// Holds the message loop of each thread, and the resource module. Before Init and after Term all methods return FALSE
// or null. It does not own the loops.
class CAppModule {
public:
    HRESULT Init(struct Module* resources);
    void Term();
    BOOL IsReady() const;

    BOOL AddMessageLoop(CMessageLoop* loop); // for the calling thread; FALSE if it already has a loop
    BOOL RemoveMessageLoop();
    CMessageLoop* GetMessageLoop(DWORD thread) const;
    Module* GetResourceInstance() const;

private:
    mutable std::mutex m_lock;
    bool m_ready = false;
    Module* m_resources = nullptr;
    std::map<DWORD, CMessageLoop*> m_loops;
};
