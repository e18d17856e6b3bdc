#pragma once
// What the tests of the window classes share.

#include "common/zri/app/window_relations.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/process.h"
#include "tests/zri/support/layoutfixture.h"

constexpr COLORREF Red = RGB(0xFF, 0, 0);
constexpr COLORREF Blue = RGB(0, 0, 0xFF);
constexpr COLORREF White = RGB(0xFF, 0xFF, 0xFF);

// Runs a function whenever a signal is raised.
class Reaction {
public:
    Reaction(void* sender, const std::wstring& signal, std::function<void()> action) : m_action(std::move(action))
    {
        m_signalObject.add_slot(make_slot<&Reaction::React>(L"react").for_class<Reaction>());
        ZRILibrary::connect_signal(sender, signal, this, L"react");
    }

private:
    void React() { m_action(); }

    std::function<void()> m_action;
    SignalObject m_signalObject{this, L"Reaction"};
};

// The top-level windows of this thread and all their descendants.
inline size_t CountWindows()
{
    size_t count = 0;
    const auto add = [](HWND window, LPARAM sum) -> BOOL {
        *reinterpret_cast<size_t*>(sum) += 1 + ZRILibrary::find_windows(
                                                   window, [](HWND) { return true; }, ZRILibrary::FindChildren)
                                                   .size();
        return TRUE;
    };
    EnumThreadWindows(GetCurrentThreadId(), add, reinterpret_cast<LPARAM>(&count));
    return count;
}
