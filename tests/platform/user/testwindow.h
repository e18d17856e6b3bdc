#pragma once
// Test windows: either of a class that the test supplies, or of a class that records its messages and runs the test's
// handlers.

#include "platform/window.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>
#include <vector>

// The first window of a class registers it.
inline HWND CreateTestWindow(const wchar_t* className, WNDPROC procedure, DWORD style, HWND parent, RECT place = {})
{
    WNDCLASSEXW description;
    description.style = CS_DBLCLKS;
    description.lpfnWndProc = procedure;
    description.lpszClassName = className;
    RegisterClassExW(&description);
    return CreateWindowExW(0, className, L"", style, place.left, place.top, place.right - place.left,
                           place.bottom - place.top, parent, nullptr, nullptr, nullptr);
}

inline void RunUntilIdle()
{
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);) {
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

struct ReceivedMessage {
    HWND window;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
};

// Returns the message's result, or nullopt to pass the message to the default procedure.
using MessageHandler = std::function<std::optional<LRESULT>(const ReceivedMessage&)>;

struct TestWindows {
    static std::vector<ReceivedMessage>& Log()
    {
        static std::vector<ReceivedMessage> log;
        return log;
    }

    static std::map<UINT, MessageHandler>& Handlers()
    {
        static std::map<UINT, MessageHandler> handlers;
        return handlers;
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        const ReceivedMessage received = {window, message, wParam, lParam};
        Log().push_back(received);
        if (const auto handler = Handlers().find(message); handler != Handlers().end())
            if (const auto result = MessageHandler(handler->second)(received))
                return *result;
        return DefWindowProcW(window, message, wParam, lParam);
    }

    static void Reset()
    {
        Handlers().clear();
        Log().clear();
    }

    static HWND Create(DWORD style, HWND parent, RECT place = {0, 0, 100, 100})
    {
        return CreateTestWindow(L"TestWindow", Procedure, style, parent, place);
    }

    // Returns those of the given messages that were received, in order.
    static std::vector<UINT> Seen(const std::vector<UINT>& wanted, HWND window = nullptr)
    {
        std::vector<UINT> seen;
        for (const ReceivedMessage& received : Log())
            if ((!window || received.window == window) && std::ranges::find(wanted, received.message) != wanted.end())
                seen.push_back(received.message);
        return seen;
    }
};
