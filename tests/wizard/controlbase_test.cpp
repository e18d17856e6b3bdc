#include "tests/zri/support/layoutfixture.h"
#include "ui/common/controlbase.h"

namespace {

using namespace ZRILibrary;
using zri::signals::emit_signal;
using Names = std::vector<std::wstring>;

struct Page : ControlBase {
    bool DoLoadDataWithResult(const HVNodePtr& node) override
    {
        loaded.push_back(node.GetName());
        zri::signals::post_signal(this, L"OnModifyData"); // as a control does whose value is set
        if (throws)
            ThrowHR(E_ACCESSDENIED);
        return succeeds;
    }
    bool DoSaveDataWithResult(const HVNodePtr&) override { return succeeds; }

    Names loaded;
    bool succeeds = true;
    bool throws = false;
};

struct Host : ZriRootWindowBaseImpl {
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"page" ? page : nullptr;
    }
    const std::shared_ptr<Page> page = std::make_shared<Page>();
};

class PageBase : public LayoutFixture {
protected:
    void Open() { Load(R"(<layout><page control.type="page"><field size="9,9" active="1"/></page></layout>)", m_host); }

    const std::shared_ptr<Host> m_host = std::make_shared<Host>();
    Page& m_page = *m_host->page;
};

TEST_F(PageBase, LoadsItsFirstNodeOnceItIsInitialised)
{
    SignalSpy<> changes(&m_page, L"data_changed");
    m_page.LoadData(make_node(L"first"));
    EXPECT_EQ(m_page.loaded, Names{});
    Open();
    emit_signal(&m_page, L"LoadData", make_node(L"ignored"));
    emit_signal(&m_page, L"ResetData", make_node(L"second"));
    RunPending();
    EXPECT_EQ(m_page.loaded, (Names{L"first", L"second"}));
    EXPECT_EQ(changes.count, 0);
    m_page.OnModifyData();
    EXPECT_EQ(changes.count, 1);
}

TEST_F(PageBase, ShowsAFailedLoadAndTriesAgain)
{
    const HVNodePtr node = make_node(L"data");
    m_page.succeeds = false;
    EXPECT_EQ(m_page.SaveDataWithResult(node), 0);
    Open();
    EXPECT_EQ(emit_signal(&m_page, L"SaveDataWithResult", node), 1);

    m_page.throws = true;
    EXPECT_EQ(m_page.LoadDataWithResult(node), 1);
    EXPECT_TRUE(Root().is_popup_visible());
    m_page.throws = false;
    EXPECT_EQ(m_page.LoadDataWithResult(node), 1);
    EXPECT_EQ(m_page.LoadDataWithResult(node), 0);
    EXPECT_EQ(m_page.loaded.size(), 2u);
}

TEST_F(PageBase, WarnsWithoutWaiting)
{
    Open();
    SignalSpy<> warnings(&m_page, L"warned");
    m_page.ShowWarningOnSave(L"Enter a name.", L"warned", L"field");
    EXPECT_TRUE(Root().is_popup_visible());
    EXPECT_EQ(warnings.count, 1);
    EXPECT_EQ(m_page.get_focus_item(), Item(L"field"));
}

} // namespace
