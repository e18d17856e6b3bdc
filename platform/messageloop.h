#pragma once
// The message loop of a thread, with those who look at messages before the windows do, and the register of all loops.
//
// A loop, its filters and its idle handlers belong to the thread that runs it. Only CAppModule is for any thread.

#include "platform/messages.h"

#include <map>
#include <memory>
#include <mutex>
#include <vector>

// Sees every message of the loop before its window does. TRUE: the message ends here.
class CMessageFilter {
public:
    virtual BOOL PreTranslateMessage(MSG* message) = 0;

protected:
    ~CMessageFilter() = default;
};

// Called while no message waits. TRUE: there is more to do.
class CIdleHandler {
public:
    virtual BOOL OnIdle() = 0;

protected:
    ~CIdleHandler() = default;
};

// Who is asked may add and remove anybody, itself too: those removed are not asked any more, those added with the next
// message.
template <typename Handler>
class HandlerList {
public:
    // Nobody is in the list twice: a handler that goes leaves nothing behind.
    BOOL Add(Handler* handler);
    BOOL Remove(Handler* handler); // FALSE when it is not there
    BOOL Clear();                  // FALSE when there is nobody

    // Asks from the last added to the first, until one answers TRUE. What a handler throws is reported, and the next
    // is asked.
    template <typename Ask>
    BOOL AskEach(const Ask& ask) const;

private:
    using Entries = std::vector<Handler*>;
    std::shared_ptr<const Entries> m_entries = std::make_shared<Entries>(); // replaced on each change
};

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

    BOOL PreTranslateMessage(MSG* message); // TRUE: a filter has taken it
    BOOL OnIdle(int count);                 // TRUE: call again
    // Whether idle work is due again after the message. Moving the mouse and painting change nothing.
    static BOOL IsIdleMessage(const MSG* message);

private:
    HandlerList<CMessageFilter> m_filters;
    HandlerList<CIdleHandler> m_idleHandlers;
    bool m_idleDue = true;
    int m_idleCount = 0;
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
