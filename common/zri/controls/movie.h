#pragma once
// The tag "movie": plays its top-level items as the frames of an animation, one visible at a time.
//
// A frame stays for its "framedelay" in milliseconds; the first one always stays 20 ms. After the last frame the movie
// starts over. A frame without a positive delay ends it.
//
// Signals: "started" (also at every repetition), "paused", "stopped", "finished".

#include "common/zri/zri_control.h"

namespace ZRILibrary {

class CMovie : public ZriControl {
public:
    ~CMovie() override;

    ControlPtr clone() override { return clone_as<CMovie>(); }
    bool on_init() override;
    void move_to_window(HWND window, const DelegatePtr& delegate) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

    bool IsRunning() const { return m_running; }

    // Slots. A movie does not start by itself.
    void Start();
    void Stop(); // shows the first frame again
    void StartStop(bool start);
    void Pause();
    void Continue(); // gives the current frame its whole delay again
    void ToggleStartPause();

private:
    bool ShowFrame(size_t index);
    bool SetFrameTimer(int milliseconds);
    bool KillFrameTimer();
    bool ArmFrameTimer();
    void OnTimer();

    UINT_PTR m_timerId = 0;
    bool m_running = false;
    size_t m_frame = size_t(-1);
    SignalObject m_signalObject{this, L"CMovie"};
};

} // namespace ZRILibrary
