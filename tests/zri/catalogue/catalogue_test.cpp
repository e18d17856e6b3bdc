// Every control type of the factory, used without anything that a layout usually gives it.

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
#include "common/zri/windows/dialogs.h"
#include "platform/text.h"
#include "tests/zri/windows/windowfixture.h"

#include <typeinfo>

using namespace ZRILibrary;

namespace {

struct ControlType {
    std::wstring tag;
    const std::type_info& type;
};

const ControlType ControlTypes[] = {
    {L"edit.ip_address", typeid(IpAddressEditCtrl)},
    {L"edit.password", typeid(PasswordEditCtrl)},
    {L"edit", typeid(CSimpleEditCtrl)},
    {L"combobox", typeid(CZriCombobox)},
    {L"combobox_base", typeid(ComboboxBase)},
    {L"listview", typeid(CZriListView)},
    {L"grouplistview", typeid(CZriGroupListView)},
    {L"treeview", typeid(ZRITreeView)},
    {L"virtual_list", typeid(CZriVirtualList)},
    {L"tableview", typeid(CZriTableView)},
    {L"table", typeid(CZriTable)},
    {L"zri_control", typeid(ZriControl)},
    {L"root_zri_control", typeid(ZriRootControl)},
    {L"zri_child_window", typeid(ZriChildWindowControl)},
    {L"zri_popup_window", typeid(ZriPopupWindowControl)},
    {L"zri_modal_popup_window", typeid(ZriModalPopupWindowControl)},
    {L"zri_dialog", typeid(ZriDialogControl)},
    {L"zri_modal_dialog", typeid(ZriModalDialogControl)},
    {L"single_item_view", typeid(CSingleItemView)},
    {L"scrollbar", typeid(ZriScrollbar)},
    {L"slider", typeid(CZriSlider)},
    {L"splitter", typeid(CZriSplitter)},
    {L"progressbar", typeid(CZriProgressBar)},
    {L"spin_edit", typeid(SpinEditCtrl)},
    {L"datetime_picker", typeid(DateTimePickerCtrl)},
    {L"video", typeid(CZriVideo)},
    {L"videoplayer", typeid(CZriVideoPlayer)},
    {L"movie", typeid(CMovie)},
    {L"zri_message_box", typeid(CZriMessageBox)},
    {L"rich_edit", typeid(CZriRichEditCtrl)},
    {L"web_view", typeid(CZriWebView)},
    {L"tile_board", typeid(CZriTileBoardControl)},
};
static_assert(std::size(ControlTypes) == 32);

std::string ClassOf(const ControlPtr& control)
{
    const ZriControlBase* const object = control.get();
    return object ? typeid(*object).name() : "none";
}

std::string ClassMadeFor(const std::wstring& type)
{
    return ClassOf(ControlFactory().create_child_control(type, {}));
}

using Catalogue = LayoutFixture;

TEST_F(Catalogue, MakesTheControlOfTheFirstTagThatMatches)
{
    for (const ControlType* first = std::begin(ControlTypes); first != std::end(ControlTypes); ++first) {
        SCOPED_TRACE(Utf8FromWide(first->tag));
        EXPECT_EQ(ClassMadeFor(first->tag), first->type.name());
        if (first->tag.find(L'.') != std::wstring::npos) // matches only the whole type
            continue;
        for (const ControlType* later = first + 1; later != std::end(ControlTypes); ++later) {
            EXPECT_EQ(ClassMadeFor(later->tag + L"." + first->tag), first->type.name());
            EXPECT_EQ(ClassMadeFor(first->tag + L"." + later->tag), first->type.name());
        }
    }
    EXPECT_EQ(ClassMadeFor(L"my.edit.password"), typeid(CSimpleEditCtrl).name());
    for (const wchar_t* const unknown : {L"", L".", L"Edit", L"tableviews"})
        EXPECT_EQ(ClassMadeFor(unknown), "none");
}

TEST_F(Catalogue, LoadsClonesPaintsAndFreesEveryBareControl)
{
    Load("<layout/>");
    const size_t windows = CountWindows();
    for (const auto& [tag, type] : ControlTypes) {
        for (const std::string size : {"0,0", "180,120"}) {
            SCOPED_TRACE(Utf8FromWide(tag) + " " + size);
            Load("<layout><bare active='1' rect='10,10," + size + "' control.type='" + Utf8FromWide(tag) +
                 "'/></layout>");
            const ControlWeakPtr original = Item(L"bare")->window_control;
            const ControlWeakPtr copy = Root().get_items()->insert_clone(Item(L"bare"))->window_control;
            EXPECT_EQ(ClassOf(original.lock()), type.name());
            const bool copiesAsBase = type == typeid(ZriControl) || type == typeid(ZriRootControl);
            EXPECT_EQ(ClassOf(copy.lock()), (copiesAsBase ? typeid(ZriControlBase) : type).name());
            EXPECT_NE(copy.lock(), original.lock());
            Root().init_items(Root().get_items());
            Root().update_layout(true);
            Root().invalidate();
            See();
            Click(POINT{20, 20});
            Press("Down");

            Load("<layout/>");
            EXPECT_TRUE(original.expired());
            EXPECT_TRUE(copy.expired());
            EXPECT_EQ(CountWindows(), windows);
        }
    }
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

} // namespace
