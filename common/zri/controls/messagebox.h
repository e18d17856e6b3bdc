#pragma once
// The window of a message box, tag "zri_message_box": a modal dialog whose message can be copied with Ctrl+C.
//
// Boxes are opened by ZriControlBase::message_box and by app/message_boxes.h; their layouts are in
// resources/XML/dialogs.

#include "common/zri/windows/dialogs.h"

namespace ZRILibrary {

class CZriMessageBox : public ZriModalDialogBaseImpl {
public:
    ControlPtr clone() override { return clone_as<CZriMessageBox>(); }

    // A slot: copies the texts of all text items below the item "body". Throws HRX.
    void CopyTextToClipboard();

    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

private:
    SignalObject m_signalObject{this, L"CZriMessageBox"};
};

} // namespace ZRILibrary
