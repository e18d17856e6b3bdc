// The table of the library's control types. This is the only file that includes every control.

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/controls/combobox/combobox.h"
#include "common/zri/controls/datetimepickerctrl.h"
#include "common/zri/controls/messagebox.h"
#include "common/zri/controls/movie.h"
#include "common/zri/controls/richedit/richeditctrl.h"
#include "common/zri/controls/simpleeditctrl/ipaddressedit.h"
#include "common/zri/controls/simpleeditctrl/passwordedit.h"
#include "common/zri/controls/singleitemview.h"
#include "common/zri/controls/spineditctrl.h"
#include "common/zri/controls/video/zrivideo.h"
#include "common/zri/controls/webview/zriwebview.h"
#include "common/zri/controls/zrilistview/zrilistview.h"
#include "common/zri/controls/zriprogressbar.h"
#include "common/zri/controls/zrislider.h"
#include "common/zri/controls/zrisplitter.h"
#include "common/zri/controls/zritable/zritable.h"
#include "common/zri/controls/zritileboard.h"
#include "common/zri/controls/zritreeview/zritreeview.h"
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
    {L"edit.ip_address", make<IpAddressEditCtrl>},
    {L"edit.password", make<PasswordEditCtrl>},
    {L"edit", make<CSimpleEditCtrl>},
    {L"combobox", make<CZriCombobox>},
    {L"combobox_base", make<ComboboxBase>},
    {L"listview", make<CZriListView>},
    {L"grouplistview", make<CZriGroupListView>},
    {L"treeview", make<ZRITreeView>},
    {L"virtual_list", make<CZriVirtualList>},
    {L"tableview", make<CZriTableView>},
    {L"table", make<CZriTable>},
    {L"zri_control", make<ZriControl>},
    {L"root_zri_control", make<ZriRootControl>},
    {L"zri_child_window", make<ZriChildWindowControl>},
    {L"zri_popup_window", make<ZriPopupWindowControl>},
    {L"zri_modal_popup_window", make<ZriModalPopupWindowControl>},
    {L"zri_dialog", make<ZriDialogControl>},
    {L"zri_modal_dialog", make<ZriModalDialogControl>},
    {L"single_item_view", make<CSingleItemView>},
    {L"scrollbar", make<ZriScrollbar>},
    {L"slider", make<CZriSlider>},
    {L"splitter", make<CZriSplitter>},
    {L"progressbar", make<CZriProgressBar>},
    {L"spin_edit", make<SpinEditCtrl>},
    {L"datetime_picker", make<DateTimePickerCtrl>},
    {L"video", make<CZriVideo>},
    {L"videoplayer", make<CZriVideoPlayer>},
    {L"movie", make<CMovie>},
    {L"zri_message_box", make<CZriMessageBox>},
    {L"rich_edit", make<CZriRichEditCtrl>},
    {L"web_view", make<CZriWebView>},
    {L"tile_board", make<CZriTileBoardControl>},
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
