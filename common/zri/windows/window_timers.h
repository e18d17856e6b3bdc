#pragma once
// The timers of one window. Identifiers are never used twice, and the timers end with this object.

#include "common/zri/controlcore/control_delegate.h"

namespace ZRILibrary {

class WindowTimers final : public IZriDelegate {
public:
    explicit WindowTimers(HWND window) : m_window(window) {}
    ~WindowTimers() override;
    WindowTimers(const WindowTimers&) = delete;
    WindowTimers& operator=(const WindowTimers&) = delete;

    UINT_PTR start_timer(UINT milliseconds) override;
    UINT_PTR restart_timer(UINT_PTR id, UINT milliseconds) override; // 0 for an identifier that was not handed out
    bool kill_timer(UINT_PTR id) override;
    UINT_PTR take_timer_id() override { return m_nextId++; }
    UINT_PTR first_timer_id() const override { return FirstId; }
    HWND window() const override { return m_window; }

private:
    static constexpr UINT_PTR FirstId = 0xFF01; // above the application's hover timer

    const HWND m_window;
    UINT_PTR m_nextId = FirstId;
};

} // namespace ZRILibrary
