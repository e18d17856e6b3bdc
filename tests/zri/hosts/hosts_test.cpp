#include "common/zri/app/window_relations.h"
#include "common/zri/controls/video/zrivideo.h"
#include "common/zri/controls/webview/zriwebview.h"
#include "common/zri/controls/zritable/zritable.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;
using Hosts = LayoutFixture;

TEST_F(Hosts, ShowTheirItemsAndPassOnClicks)
{
    for (const std::string type : {"virtual_list", "tableview", "table", "video", "videoplayer", "web_view"}) {
        SCOPED_TRACE(type);
        Load(R"(<layout><host rect="20,20,200,100" control.type=")" + type + R"(">
                    <mark class="shape" color="#0C70B8" size="30,30" active="1"/>
                </host></layout>)");
        const SignalSpy<> clicks(Item(L"mark").get(), L"onclick");
        Click(L"mark");
        EXPECT_EQ(clicks.count, 1);
        EXPECT_EQ(See().At(30, 30), RGB(0x0C, 0x70, 0xB8));
        const ControlPtr copy = ControlAt(L"host").clone();
        EXPECT_EQ(zri::signals::object_class_name(copy.get()), zri::signals::object_class_name(&ControlAt(L"host")));
    }
}

TEST_F(Hosts, SupplyEachOfTheirPartsOnce)
{
    Load(R"(<layout>
                <view control.type="tableview">
                    <view_header control.type="my.tableheader"/>
                    <list control.type="virtual_list"/>
                    <second_list control.type="virtual_list"/>
                </view>
                <table control.type="table">
                    <table_header control.type="tableheader"/><table_body control.type="anything"/>
                </table>
                <player control.type="videoplayer">
                    <volume control.type="my.slider"/><seek control.type="slider"/><picture control.type="video"/>
                </player>
            </layout>)");
    const auto& view = ControlAt<CZriTableView>(L"view");
    EXPECT_EQ(&ControlAt(L"view_header"), &view.header());
    EXPECT_EQ(&ControlAt(L"list"), &view.list());
    EXPECT_NE(&ControlAt<CZriVirtualList>(L"second_list"), &view.list());
    const auto& table = ControlAt<CZriTable>(L"table");
    EXPECT_EQ(&ControlAt(L"table_header"), &table.header());
    EXPECT_EQ(&ControlAt(L"table_body"), &table.body());
    const auto& player = ControlAt<CZriVideoPlayer>(L"player");
    EXPECT_EQ(&ControlAt(L"seek"), &player.slider());
    EXPECT_EQ(&ControlAt(L"picture"), &player.video());
}

TEST_F(Hosts, TableViewStretchesTheColumnsOfHeaderAndRows)
{
    Load(R"(<layout><view rect="0,0,400,100" control.type="tableview" layout.type="column">
                <header control.type="tableheader" size="-1,20" layout.type="row" layout.spacing="0">
                    <title size="-1,-1"/><other_title size="-1,-1"/>
                </header>
                <list control.type="virtual_list" size="-1,-1" layout.type="column">
                    <row size="-1,20" layout.type="row" layout.spacing="0"><cell size="-1,-1"/><other size="-1,-1"/></row>
                    <gap size="-1,5"/>
                </list>
            </view></layout>)");
    EXPECT_EQ(Item(L"cell")->get_width(), 200);
    connect_signal(&Root(), L"stretch", &ControlAt(L"view"), L"SetColumnsStretch");
    zri::signals::emit_signal<std::vector<int32_t>>(&Root(), L"stretch", {3, 1});
    EXPECT_EQ(Item(L"title")->get_width(), 300);
    EXPECT_EQ(Item(L"cell")->get_width(), 300);
}

TEST_F(Hosts, ThePlayersFullScreenViewCoversItsMonitor)
{
    Load(R"(<layout><show size="50,20" active="1"/>
            <player rect="100,100,80,60" control.type="videoplayer"/></layout>)");
    auto& player = ControlAt<CZriVideoPlayer>(L"player");
    connect_signal(Item(L"show").get(), L"onclick", &player.full_screen(), L"Show");
    for (const bool byKey : {true, false}) {
        Click(L"show");
        ASSERT_TRUE(player.is_popup_visible());
        const RECT covered = window_rect_in(player.get_popup_hwnd(), nullptr);
        const RECT monitor = get_monitor_rect(Root().get_hwnd(), false);
        EXPECT_TRUE(EqualRect(&covered, &monitor));
        EXPECT_EQ(See().At(10, 10), RGB(0, 0, 0));
        if (byKey)
            Press("Escape");
        else
            zri::signals::emit_signal(&player.full_screen(), L"Hide");
        EXPECT_FALSE(player.is_popup_visible());
    }
    Click(L"show");
    Load("<layout/>");
    EXPECT_EQ(FindWindowW(L"ZRIPopupWindow", nullptr), nullptr);
}

class Browser : public IDispatch {
    HRESULT Invoke(DISPID, std::span<const std::any>) override { return E_NOTIMPL; }
};

class StrictWebView : public CZriWebView {
public:
    std::vector<std::wstring> events;

private:
    HRESULT OnBeforeNavigate(IDispatch*, BSTR* url, LONG*, BSTR*, VARIANT*, BSTR*, VARIANT_BOOL* cancel) override
    {
        events.push_back(L"before " + *url);
        *cancel = true;
        return S_FALSE;
    }
    HRESULT OnNavigateError(IDispatch*, BSTR*, BSTR*, LONG* status, VARIANT_BOOL*) override
    {
        events.push_back(L"error " + std::to_wstring(*status));
        return S_OK;
    }
    HRESULT OnNavigateComplete(IDispatch*, BSTR* url) override
    {
        events.push_back(L"complete " + *url);
        return S_OK;
    }
    HRESULT OnDocumentComplete(IDispatch*, VARIANT* url) override
    {
        events.push_back(L"document " + std::any_cast<BSTR>(*url));
        return S_OK;
    }
};

TEST_F(Hosts, WebViewPassesFourEventsOfABrowserToItsHandlers)
{
    Browser source;
    IDispatch* const browser = &source;
    BSTR url = L"http://a/";
    BSTR text;
    LONG number = 404;
    VARIANT value = url;
    VARIANT_BOOL cancel = false;
    const std::vector<std::any> before{browser, &url, &number, &text, std::any(&value), &text, &cancel};
    const std::vector<std::any> complete{browser, &url};

    StrictWebView view;
    EXPECT_EQ(view.Invoke(250, before), S_FALSE);
    EXPECT_TRUE(cancel);
    EXPECT_EQ(view.Invoke(271, std::vector<std::any>{browser, &url, &text, &number, &cancel}), S_OK);
    EXPECT_EQ(view.Invoke(252, complete), S_OK);
    EXPECT_EQ(view.Invoke(259, std::vector<std::any>{browser, &value}), S_OK);
    const std::vector<std::wstring> all{L"before http://a/", L"error 404", L"complete http://a/",
                                        L"document http://a/"};
    EXPECT_EQ(view.events, all);

    EXPECT_EQ(view.Invoke(251, complete), S_OK);
    EXPECT_EQ(view.Invoke(250, complete), DISP_E_BADPARAMCOUNT);
    EXPECT_EQ(view.Invoke(259, complete), DISP_E_TYPEMISMATCH);
    EXPECT_EQ(view.events, all);
    EXPECT_EQ(CZriWebView().Invoke(250, before), S_OK);
}

TEST_F(Hosts, WebViewDisablesTheMenuEntriesThatNeedADocument)
{
    Load(R"(<layout><web rect="20,20,200,100" control.type="web_view"/>
                    <other rect="250,20,50,50" control.type="zri_child_window"/></layout>
            <connections>
                <show_web_view_context_menu source="web" target="other" action="show_context_menu">
                    <params t="item" control.type="zri_popup_window" size="100,60" layout.type="column">
                        <itemCopy size="100,15"/><itemSelectAll size="100,15"/><itemOther size="100,15"/>
                    </params>
                </show_web_view_context_menu>
            </connections>)");
    Click(L"web", Button::Right);
    ASSERT_TRUE(ControlAt(L"other").is_popup_visible());
    EXPECT_FALSE(Item(L"itemCopy")->is_enabled());
    EXPECT_FALSE(Item(L"itemSelectAll")->is_enabled());
    EXPECT_TRUE(Item(L"itemOther")->is_enabled());
}

} // namespace
