#pragma once
// Runs a dialog layout as the popup of a control.
//
//     const auto dialog = zri::dialogs::create_dialog(this, L"file://yesno_message_box.xml");
//     if (!dialog)
//         return;
//     dialog->set_item_text(L"message_text", question);
//     if (dialog->exec() == DialogResult::Accepted) ...
//
// The dialog reports through the signals "popup_accept", "popup_reject" and "popup_close" of its control. A wrapper
// whose parent is gone does nothing. It is used on the parent's thread.

#include "common/zri/controlcore/dialog_loop.h"
#include "common/zri/loader/control_providers.h"

namespace zri::dialogs {

// Slots: "Show", "Hide".
class ZriDialogWrapper : public DialogMessageLoop, public ZRILibrary::IZriChildControlFactory {
public:
    // The wrapper supplies a plain control for the control type `name`, unless that is empty.
    ZriDialogWrapper(ZRILibrary::ControlWeakPtr parent, std::wstring name);

    void load(const std::wstring& layout); // throws HRX
    bool create_window();                  // closes the parent's popup first

    void set_item_text(const std::wstring& path, const std::wstring& text);
    void set_size(int width, int height);

    // Returns 0 when the dialog is shown, else 1. The parent keeps it open after the wrapper is destroyed.
    LONG Show();
    void Hide();
    // Shows the dialog, waits and hides it. Returns None also when the dialog goes away without an answer, and when the
    // window that shows it is hidden, so that nobody can answer.
    DialogResult exec();

    ZRILibrary::ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

private:
    bool is_abandoned() const override;
    bool is_shown() const;
    ZRILibrary::ControlPtr dialog_control() const;
    // Returns the parent if it is alive and there is a dialog to work on.
    ZRILibrary::ControlPtr prepare();

    const ZRILibrary::ControlWeakPtr m_parent;
    const std::wstring m_name;
    ZRILibrary::ControlPtr m_ownControl;
    ZRILibrary::ItemPtr m_item;
    SignalObject m_signalObject{this, L"ZriDialogWrapper"};
};

// Loads the layout and creates the dialog's window, still hidden. Returns null without a parent and when there can be
// no window; throws HRX when the layout does not load.
std::unique_ptr<ZriDialogWrapper> create_dialog(ZRILibrary::ZriControlBase* parent, const std::wstring& layout,
                                                const std::wstring& name = {});

} // namespace zri::dialogs
