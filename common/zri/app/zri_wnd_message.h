#pragma once
// The UI thread's message window. Signals from other threads run here. It also notifies the thread's windows when the
// pointer leaves them and when the keyboard focus changes.

#include "common/zri/app/zri_wnd_message_base.h"

namespace ZRILibrary {

class CWndMessage final : public CWndMessageBase {
public:
    HWND Create() { return CWindowImpl::Create({L"ORVANTIS_HWND_MESSAGE", {}}, HWND_MESSAGE); }

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

    // Starts the timer that tracks the pointer while it is over the library's windows.
    void StartHoverTimer();

protected:
    LONG CallSignal(zri::signals::SignalBatchPtr batch) override;

private:
    void OnTimer(UINT_PTR timer);

    UINT_PTR m_hoverTimer = 0; // 0 while the timer is stopped
    POINT m_lastCursor{};
};

} // namespace ZRILibrary
