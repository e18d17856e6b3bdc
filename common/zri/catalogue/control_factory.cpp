// The table of the library's control types. This is the only file that includes every control.

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/controls/messagebox.h"
#include "common/zri/controls/richedit/richeditctrl.h"
#include "common/zri/loader/control_providers.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/windows/dialogs.h"

namespace ZRILibrary {

namespace {

template <class Control>
ControlPtr make()
{
    return std::make_shared<Control>();
}

struct ControlType {
    const wchar_t* tag;
    ControlPtr (*create)();
};

// The first tag that matches wins, so the order matters: "edit.password" must come before "edit".
constexpr ControlType control_types[] = {
    {L"zri_control", make<ZriControl>},
    {L"root_zri_control", make<ZriRootControl>},
    {L"zri_child_window", make<ZriChildWindowControl>},
    {L"zri_popup_window", make<ZriPopupWindowControl>},
    {L"zri_modal_popup_window", make<ZriModalPopupWindowControl>},
    {L"zri_dialog", make<ZriDialogControl>},
    {L"zri_modal_dialog", make<ZriModalDialogControl>},
    {L"scrollbar", make<ZriScrollbar>},
    {L"zri_message_box", make<CZriMessageBox>},
    {L"rich_edit", make<CZriRichEditCtrl>},
};

} // namespace

ControlPtr ControlFactory::create_child_control(const std::wstring& type, const HVNodePtr&)
{
    for (const auto& [tag, create] : control_types) {
        if (dotted_name_contains(type, tag)) {
            ControlPtr control = create();
            control->set_name(type);
            return control;
        }
    }
    return nullptr;
}

} // namespace ZRILibrary
