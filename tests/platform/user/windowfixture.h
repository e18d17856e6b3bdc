#pragma once
// Windows on the fake host, with simulated mouse and keyboard input.

#include "fakehost.h"
#include "testwindow.h"

#include <gtest/gtest.h>

class Windows : public testing::Test {
protected:
    using Kind = User::InputRecord::Kind;

    void SetUp() override
    {
        FakeHost::Install();
        main = TestWindows::Create(WS_OVERLAPPED | WS_VISIBLE, nullptr, {100, 100, 500, 400});
        ASSERT_TRUE(main);
        RunUntilIdle();
        TestWindows::Reset();
    }

    void TearDown() override
    {
        TestWindows::Handlers().clear();
        DestroyWindow(main);
        RunUntilIdle();
        TestWindows::Reset();
    }

    HWND CreateChild(RECT place, HWND parent = nullptr)
    {
        return TestWindows::Create(WS_CHILD | WS_VISIBLE, parent ? parent : main, place);
    }

    static void On(UINT message, MessageHandler handler) { TestWindows::Handlers()[message] = std::move(handler); }

    void Mouse(Kind kind, POINT point, WPARAM held = 0, User::MouseButton button = User::MouseButton::None)
    {
        User::InputRecord record{.kind = kind};
        record.window = main;
        record.point = point;
        record.held = held;
        record.button = button;
        User::AppendInput(record);
    }

    void Click(POINT point)
    {
        Mouse(Kind::MousePress, point, MK_LBUTTON, User::MouseButton::Left);
        Mouse(Kind::MouseRelease, point, 0, User::MouseButton::Left);
    }

    void Key(int key, wchar_t character = 0, WPARAM held = 0, bool alt = false)
    {
        for (const Kind kind : {Kind::KeyDown, Kind::KeyUp}) {
            User::InputRecord record{.kind = kind};
            record.window = main;
            record.key = key;
            record.held = held;
            record.alt = alt;
            record.character = kind == Kind::KeyDown ? character : 0;
            User::AppendInput(record);
        }
    }

    void System(Kind kind, HWND window = nullptr)
    {
        User::InputRecord record{.kind = kind};
        record.window = window ? window : main;
        User::AppendInput(record);
    }

    HWND main = nullptr;
};
