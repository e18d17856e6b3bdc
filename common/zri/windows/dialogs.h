#pragma once
// Dialogs: popups that are child windows of the root window that shows them. A control shows one by show_dialog; to
// wait for the user's answer, see controlcore/dialog_wrapper.h.

#include "common/zri/windows/popups.h"

#include <optional>

namespace ZRILibrary {

class ZriDialogBaseImpl : public ZriPopupWindowBaseImpl {
public:
    virtual LONG RequestClosing() { return 0; } // a slot, for a dialog that must refuse or handle closing

protected:
    explicit ZriDialogBaseImpl(const WindowClass& windowClass) : ZriPopupWindowBaseImpl(windowClass) {}

private:
    SignalObject m_signalObject{this, L"ZriDialogBaseImpl"};
};

// The rest of the root window is whitened and takes no input while this dialog is shown. The user moves the dialog by
// its background.
class ZriModalDialogBaseImpl : public ZriDialogBaseImpl {
public:
    void Flash(); // a slot: a red frame fades out along the edge

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    explicit ZriModalDialogBaseImpl(const WindowClass& windowClass = {L"ZRIModalDialog", ChildStyle})
        : ZriDialogBaseImpl(windowClass)
    {
    }

    void DoPaint(HDC deviceContext) override;

private:
    bool is_background(POINT point);
    void follow_pointer(POINT point);

    std::optional<POINT> m_pressPoint; // set while the user moves the dialog
    ItemPtr m_flashItem;
    SignalObject m_signalObject{this, L"ZriModalDialogBaseImpl"};
};

// The tag "zri_dialog".
class ZriDialogControl : public ZriDialogBaseImpl {
public:
    ZriDialogControl() : ZriDialogBaseImpl({L"ZRIDialog", ChildStyle}) {}
    ControlPtr clone() override { return clone_as<ZriDialogControl>(); }
};

// The tag "zri_modal_dialog".
class ZriModalDialogControl : public ZriModalDialogBaseImpl {
public:
    ControlPtr clone() override { return clone_as<ZriModalDialogControl>(); }
};

} // namespace ZRILibrary
