#pragma once
// The UI thread's message window. Signals of other threads run here. It also tells the windows of its thread that the
// pointer has left them, and which of them has the keyboard.

#include "common/zri/app/zri_wnd_message_base.h"

namespace ZRILibrary {

class CWndMessage final : public CWndMessageBase {
public:
    HWND Create() { return CWindowImpl::Create({L"ORVANTIS_HWND_MESSAGE", {}}, HWND_MESSAGE); }

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

    // Looks after the pointer for as long as it moves over the library's windows.
    void StartHoverTimer();

protected:
    LONG CallSignal(zri::signals::SignalBatchPtr batch) override;

private:
    void OnTimer(UINT_PTR timer);

    UINT_PTR m_hoverTimer = 0; // 0 while it does not run
    POINT m_lastCursor{};
};

} // namespace ZRILibrary
