#pragma once
// A visible parent window for controls, which records their notifications.

#include "platform/controls.h"
#include "platform/messages.h"

#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <vector>

class ControlsTest : public testing::Test {
protected:
    ControlsTest()
    {
        WNDCLASSEXW description;
        description.lpfnWndProc = &ControlsTest::Procedure;
        description.cbWndExtra = sizeof(ControlsTest*);
        description.lpszClassName = L"ControlsTestParent";
        RegisterClassExW(&description);
        parent = CreateWindowExW(0, L"ControlsTestParent", nullptr, WS_POPUP, 50, 50, 400, 300, nullptr, nullptr,
                                 nullptr, nullptr);
        SetWindowLongPtrW(parent, 0, reinterpret_cast<LONG_PTR>(this));
        ShowWindow(parent, SW_SHOW);
    }

    ~ControlsTest() override { DestroyWindow(parent); }

    HWND Create(const wchar_t* name, DWORD style, const wchar_t* text = nullptr, RECT place = {10, 10, 210, 40})
    {
        return CreateWindowExW(0, name, text, WS_CHILD | WS_VISIBLE | style, place.left, place.top,
                               place.right - place.left, place.bottom - place.top, parent,
                               reinterpret_cast<HMENU>(uintptr_t(7)), nullptr, nullptr);
    }

    static std::wstring TextOf(HWND window)
    {
        std::wstring text(size_t(GetWindowTextLengthW(window)) + 1, L'\0');
        text.resize(size_t(GetWindowTextW(window, text.data(), int(text.size()))));
        return text;
    }

    static void Type(HWND window, std::wstring_view text)
    {
        for (const wchar_t character : text)
            SendMessageW(window, WM_CHAR, WPARAM(character), 0);
    }

    static void Press(HWND window, int key) { SendMessageW(window, WM_KEYDOWN, WPARAM(key), 0); }

    static void Click(HWND window, int x, int y)
    {
        const LPARAM place = MAKELPARAM(uintptr_t(x), uintptr_t(y));
        SendMessageW(window, WM_LBUTTONDOWN, MK_LBUTTON, place);
        SendMessageW(window, WM_LBUTTONUP, 0, place);
    }

    static std::pair<DWORD, DWORD> Selection(HWND window)
    {
        std::pair<DWORD, DWORD> selection;
        SendMessageW(window, EM_GETSEL, reinterpret_cast<WPARAM>(&selection.first),
                     reinterpret_cast<LPARAM>(&selection.second));
        return selection;
    }

    // Runs the message loop until the condition holds; returns false on time-out.
    static bool RunUntil(const std::function<bool()>& condition, int milliseconds = 3000)
    {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
        while (!condition()) {
            if (std::chrono::steady_clock::now() > end)
                return false;
            for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
                DispatchMessageW(&message);
        }
        return true;
    }

    HWND parent = nullptr;
    std::vector<UINT> commands;                           // the codes of WM_COMMAND
    std::function<void(UINT code, HWND control)> command; // called for each of them
    std::function<LRESULT(const NMHDR&)> notification;

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        auto* const test = reinterpret_cast<ControlsTest*>(GetWindowLongPtrW(window, 0));
        if (test && message == WM_COMMAND) {
            EXPECT_EQ(LOWORD(wParam), 7);
            test->commands.push_back(HIWORD(wParam));
            if (test->command)
                test->command(HIWORD(wParam), reinterpret_cast<HWND>(lParam));
            return 0;
        }
        if (test && message == WM_NOTIFY && test->notification)
            return test->notification(*reinterpret_cast<const NMHDR*>(lParam));
        return DefWindowProcW(window, message, wParam, lParam);
    }
};
