#include "common/zri/controls/rowview/statusbar.h"
#include "common/zri/controls/zritreeview/zritreeview.h"
#include "common/zri/layouts/rect_math.h"
#include "platform/text.h"
#include "tests/zri/support/fulllayout.h"
#include "tests/zri/support/layoutfixture.h"

#include <random>

namespace {

using namespace ZRILibrary;

constexpr COLORREF SelectionColor = RGB(182, 223, 252);

constexpr char Data[] = R"(<data_root>
    <a t="folder"><a1><deep/></a1><a2/></a>
    <b t="folder"><B1 displayname="upper"/><b1/></b>
    <c/>
</data_root>)";

constexpr char EditableTemplates[] = R"(<templates>
    <setTemplate_Row template="file://treeview.xml/templates/setTemplate_Row" drag="move" drop="add"/>
    <celledit><edit control.type="edit" size="-1,-1"/></celledit>
</templates>)";

// "a(a1 a2) b": the nodes below this one.
std::string Describe(const HVNodePtr& node)
{
    std::string text;
    for (const HVNodePtr& child : node.GetChildren()) {
        text += (text.empty() ? "" : " ") + Utf8FromWide(TreeViewDataProvider::GetDisplayName(child));
        if (child.GetChildCount())
            text += "(" + Describe(child) + ")";
    }
    return text;
}

class TreeView : public LayoutFixture {
protected:
    // Without `templates` the view has those of the library. The view is 300 x 280.
    void Open(const std::string& properties, const std::string& templates = {}, const std::string& data = Data)
    {
        std::string document;
        if (!templates.empty())
            document = " xml='" + Utf8FromWide(m_templates.emplace(ExpandShortLayout(templates)).Path()) + "'";
        Load(R"(<layout><other rect="320,10,50,20" active="1"/>
                        <tree control.type="treeview" rect="10,10,300,280" active="1"><control.props )" +
             properties + document + ">" + data + "</control.props></tree></layout>");
    }
    void OpenEditable() { Open("styles='NOSTATUSBAR'", EditableTemplates); }

    ZRITreeView& View() const { return ControlAt<ZRITreeView>(L"tree"); }
    CZriTreeCtrl& Tree() const { return *View().TreeCtrl(); }
    void* Sender() const { return &ControlAt(L"tree"); }
    std::string Nodes() const { return Describe(View().GetNodeValue()); }

    // "a .a1 [.a2] b": a dot for each level, and brackets around the current row.
    std::string Rows() const
    {
        std::string text;
        for (int32_t row = 0; row < Tree().RowCount(); ++row) {
            const TreeRowData& data = *Tree().Rows().At(row);
            const std::string name = std::string(size_t(data.level), '.') + Utf8FromWide(data.item.displayName);
            text += (row ? " " : "") + (row == Tree().GetCurrentRow() ? "[" + name + "]" : name);
        }
        return text;
    }

    POINT At(int32_t row, const wchar_t* part = L"celltext") const
    {
        const RECT rect = Tree().GetRowItem(row)->find_child(part)->rect();
        return FromClient(Tree().get_hwnd(), {rect.left + 8, rect.top + 8 - Tree().get_scroll_offset().y});
    }

    bool LooksSelected(int32_t row)
    {
        const POINT point = At(row, L"icon");
        return See().At(point.x, point.y) == SelectionColor;
    }

    std::wstring ItemCount() const { return View().StatusBar().find_item_by_path(L"itemcount")->props.text; }

private:
    std::optional<LayoutFile> m_templates;
};

TEST_F(TreeView, FollowsTheKeyboard)
{
    Open("");
    EXPECT_EQ(ItemCount(), L"8");
    Root().change_kbd_focus(Item(L"other"));
    const std::pair<const char*, const char*> steps[] = {
        {"Tab", "[a] b c"},
        {"Up", "[a] b c"},
        {"Left", "[a] b c"},
        {"Right", "[a] .a1 .a2 b c"},
        {"Right", "a [.a1] .a2 b c"},
        {"Return", "a [.a1] ..deep .a2 b c"},
        {"Down", "a .a1 [..deep] .a2 b c"},
        {"Right", "a .a1 [..deep] .a2 b c"},
        {"F2", "a .a1 [..deep] .a2 b c"},
        {"Left", "a [.a1] ..deep .a2 b c"},
        {"Ctrl+Down", "a [.a1] ..deep .a2 b c"},
        {"End", "a .a1 ..deep .a2 b [c]"},
        {"Down", "a .a1 ..deep .a2 b [c]"},
        {"Home", "[a] .a1 ..deep .a2 b c"},
        {"Left", "[a] b c"},
        {"Space", "[a] .a1 .a2 b c"},
        {"Num+*", "[a] .a1 ..deep .a2 b c"},
    };
    for (const auto& [key, rows] : steps) {
        Press(key);
        ASSERT_EQ(Rows(), rows) << key;
    }
}

TEST_F(TreeView, FollowsTheMouse)
{
    Open("");
    Click(At(1));
    Click(At(0, L"imgexpand"));
    EXPECT_EQ(Rows(), "a .a1 .a2 [b] c");
    EXPECT_EQ(Root().get_focus_item(), Item(L"tree"));
    EXPECT_EQ(At(1).x, At(0).x + 16);
    EXPECT_EQ(At(1).y, At(0).y + 31);
    EXPECT_TRUE(LooksSelected(3));

    Click(At(2, L"imgexpand")); // of a row without children
    EXPECT_EQ(Rows(), "a .a1 [.a2] b c");
    EXPECT_TRUE(LooksSelected(2));
    EXPECT_FALSE(LooksSelected(3));
    Click(At(0, L"imgexpand"));
    EXPECT_EQ(Rows(), "[a] b c");
    DoubleClick(At(1));
    EXPECT_EQ(Rows(), "a [b] .upper .b1 c");

    Open("styles='EXPANDONCLICK, NOSTATUSBAR' show_root='1'");
    EXPECT_EQ(rect_height(Tree().get_client_rect()), 280);
    Click(At(0));
    EXPECT_EQ(Rows(), "[data_root] .a .b .c");
    Click(At(0));
    EXPECT_EQ(Rows(), "[data_root]");
}

TEST_F(TreeView, RaisesItsSignals)
{
    OpenEditable();
    const SignalSpy<int32_t> selections(Sender(), L"list_item_selection_changed");
    Click(At(0));
    const SignalSpy<int32_t> doubleClicks(Sender(), L"list_item_dbl_click");
    const SignalSpy<int32_t> deletions(Sender(), L"list_item_delete");
    const SignalSpy<> menus(Sender(), L"list_show_context_menu");
    const auto reported = [&](int32_t row) {
        return RunUntil([&] { return !selections.values.empty() && selections.values.back() == row; });
    };
    EXPECT_TRUE(reported(0));
    DoubleClick(At(2));
    EXPECT_TRUE(reported(2));
    Click(At(1), Button::Right);
    EXPECT_TRUE(reported(1));
    Press("Del");
    Drag(At(0), At(2));
    EXPECT_TRUE(reported(2));
    EXPECT_EQ(Rows(), "b c [.a]");
    EXPECT_EQ(selections.values, (std::vector{0, 2, 1, 2}));
    EXPECT_EQ(doubleClicks.values, std::vector{2});
    EXPECT_EQ(deletions.values, std::vector{1});
    EXPECT_EQ(menus.count, 1);
}

TEST_F(TreeView, SelectsByPathAndExpandsOnlyTheWay)
{
    Open("");
    EXPECT_FALSE(View().SelectByPath(L"a\\missing"));
    EXPECT_EQ(View().FindRowByPath(L"b\\b1", true), NoTreeRow);
    EXPECT_EQ(Rows(), "a b c");
    View().SetStringValue(L"b\\b1");
    EXPECT_EQ(Rows(), "a b .upper [.b1] c");
    const std::wstring path = View().GetStringValue();
    View().SetStringValue(L"a\\a1\\deep");
    EXPECT_EQ(Rows(), "a .a1 [..deep] .a2 b .upper .b1 c");
    EXPECT_EQ(View().FindRowByPath(path, true), 6);
}

TEST_F(TreeView, MovesAndCopiesByDragging)
{
    OpenEditable();
    View().ExpandRow(1, false);
    Drag(At(3), At(4));
    EXPECT_EQ(Rows(), "a b .upper c [.b1]");
    Hold(true, false);
    Drag(At(0), At(3));
    Drag(At(0), At(3));
    EXPECT_EQ(Rows(), "a b .upper c .b1 .a [.a]");
    EXPECT_EQ(Nodes(), "a(a1(deep) a2) b(upper) c(b1 a(a1(deep) a2) a(a1(deep) a2))");
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

TEST_F(TreeView, RefusesDropsThatWouldLoseData)
{
    Open("styles='NOSTATUSBAR'", EditableTemplates, "<data_root><a><x><y/></x></a><b><x/></b></data_root>");
    View().ExpandRow(0, true);
    const POINT belowTheRows{At(0).x, 280};
    Drag(At(0), At(2)); // into its own subtree
    Drag(At(1), At(0)); // to its parent
    Drag(At(1), At(3)); // to a namesake's parent
    Drag(At(1), belowTheRows);
    TreeViewDataProvider& provider = View().DataProvider();
    EXPECT_FALSE(provider.MoveNode(View().GetNodeOfRow(0), View().GetNodeOfRow(2)));
    EXPECT_FALSE(provider.MoveNode(View().GetNodeOfRow(0), nullptr));
    EXPECT_THROW(provider.MoveNode(View().GetNodeOfRow(1), View().GetNodeOfRow(3)), HRX);
    EXPECT_EQ(Nodes(), "a(x(y)) b(x)");
    EXPECT_EQ(Rows(), "[a] .x ..y b");
}

TEST_F(TreeView, EditsInPlace)
{
    OpenEditable();
    View().SetStringValue(L"a\\a2");
    Click(At(2));
    Press("F2");
    Type(L"new name!");
    Press("Left");
    Press("Del");
    Press("Return");
    EXPECT_EQ(Rows(), "a .a1 [.new name] b c");
    EXPECT_EQ(Tree().GetRowItem(2)->find_child(L"celltext")->props.text, L"new name");

    const std::function<void()> waysToCancel[] = {
        [&] { Press("Esc"); },          [&] { Click(At(1)); }, [&] { Click(At(0, L"imgexpand")); },
        [&] { View().CollapseRow(0); }, [&] { Press("Tab"); },
    };
    for (const auto& cancel : waysToCancel) {
        View().SetStringValue(L"a\\a2");
        Click(At(2));
        Press("F2");
        Type(L"lost");
        ASSERT_TRUE(Tree().find_item_by_path(L"celledit", false));
        cancel();
        EXPECT_FALSE(Tree().find_item_by_path(L"celledit", false));
        EXPECT_EQ(Nodes(), "a(a1(deep) new name) b(upper b1) c");
    }
    Tree().BeginCellEdit(0, L"the window closes during this edit");
}

TEST_F(TreeView, TheLookOfTheCurrentRowMovesWithoutItsText)
{
    Open("styles='NOSTATUSBAR'", R"(<templates>
             <setTemplate_Row rect="0,0,200,30">
                 <celltext class="text" rect="0,0,100,30"/><onclick><celltext color="#FFFFFF"/></onclick>
             </setTemplate_Row>
             <celledit><edit control.type="edit" size="-1,-1"/></celledit></templates>)",
         "<data_root><Inbox/><Drafts/></data_root>");
    Click(At(0));
    Click(At(1));
    EXPECT_EQ(Tree().GetRowItem(1)->find_child(L"celltext")->props.text, L"Drafts");
    EXPECT_EQ(Tree().GetRowItem(0)->find_child(L"celltext")->props.color, color_not_set);
    Press("F2");
    Press("Return");
    EXPECT_EQ(Nodes(), "Inbox Drafts");
}

TEST_F(TreeView, EscapeClosesTheMenuOfTheEditorAndNotTheEdit)
{
    OpenEditable();
    const POINT name = At(0);
    Click(name);
    Press("F2");
    Type(L"new");
    Click(name, Button::Right);
    EXPECT_TRUE(View().is_popup_visible());
    Press("Esc");
    EXPECT_FALSE(View().is_popup_visible());
    Press("Return");
    EXPECT_EQ(Rows(), "[new] b c");
}

TEST_F(TreeView, HasItemsOnlyForTheRowsInView)
{
    OpenEditable();
    HVNodePtr data = make_node(L"data");
    for (int number = 0; number < 3000; ++number) // beyond 16-bit coordinates
        data.AddChild(make_node(std::to_wstring(number)));
    View().SetNodeValue(data);
    Click(At(0));
    Press("End");
    EXPECT_TRUE(LooksSelected(2999));
    Click(At(2995));
    EXPECT_EQ(View().GetStringValue(), L"\\data\\2995");

    Press("F2");
    Type(L"edited");
    Tree().Scroll(SB_VERT, SB_TOP);
    TurnWheel(At(0), 1);
    EXPECT_EQ(Tree().get_scroll_offset().y, 3 * 31);
    EXPECT_LE(Tree().get_items()->size(), 12u);
    Press("Return");
    EXPECT_EQ(data.GetChild(L"2995").GetStringAttribute(L"displayname"), L"edited");

    data.RemoveAllChildren();
    EXPECT_THROW(View().Refill(), HRX);
    View().SetNodeValue(data);
    EXPECT_EQ(Tree().get_scroll_offset().y, 0);
}

TEST_F(TreeView, WhatTheUserEntersInARowStaysThere)
{
    std::string rows;
    for (int row = 0; row < 60; ++row)
        rows += "<n" + std::to_string(row) + "><child/></n" + std::to_string(row) + ">";
    Open("", R"(<templates><setTemplate_Row rect="0,0,200,30">
             <celltext class="text" rect="0,0,100,30"/><entry control.type="edit" rect="100,0,80,20" active="1"/>
         </setTemplate_Row></templates>)",
         "<data_root>" + rows + "</data_root>");
    const auto entry = [&](int row) { return Tree().GetRowItem(row)->find_child(L"entry")->get_window_text(); };
    Click(At(1, L"entry"));
    Type(L"typed");
    TurnWheel({100, 100}, 20);
    View().ExpandRow(0, false);
    Tree().Scroll(SB_VERT, SB_BOTTOM);
    EXPECT_LE(Tree().get_items()->size(), 13U);
    Tree().Scroll(SB_VERT, SB_TOP);
    EXPECT_EQ(entry(1) + entry(2), L"typed");
    Click(At(2, L"entry"));
    Type(L"!");
    EXPECT_EQ(entry(2).size(), 6U) << "the edit is where its row is";
}

TEST_F(TreeView, ScrollingAndSelectingLeaveNoStalePixels)
{
    Open("");
    HVNodePtr data = make_node(L"data");
    for (int number = 0; number < 30; ++number)
        data.AddChild(make_node(std::to_wstring(number)));
    View().SetNodeValue(data);
    const POINT pointer = At(5, L"icon");
    Click(pointer);
    for (const char* key : {"Down", "Down", "Down", "Up", "End", "Home"}) {
        Press(key);
        EXPECT_FALSE(HasStalePixels()) << key;
    }
    TurnWheel(pointer, 1);
    EXPECT_FALSE(HasStalePixels());
    EXPECT_TRUE(Tree().GetRowItem(8)->is_hovered()) << "the row that is now under the pointer";
}

TEST_F(TreeView, TheNameOfADeepRowCanBeScrolledIntoView)
{
    Open("");
    HVNodePtr data = make_node(L"data");
    HVNodePtr deepest = data;
    for (int level = 0; level < 20; ++level) {
        const HVNodePtr child = make_node(L"level");
        deepest.AddChild(child);
        deepest = child;
    }
    View().SetNodeValue(data);
    View().ExpandRow(0, true);
    View().SelectRow(19);
    Tree().Scroll(SB_HORZ, SB_BOTTOM);
    const RECT name = Tree().GetRowItem(19)->find_child(L"celltext")->rect();
    EXPECT_GE(rect_width(name), 100);
    EXPECT_LE(name.right - Tree().get_scroll_offset().x, Tree().get_client_rect().right);
}

TEST_F(TreeView, StacksRowsOfDifferentTemplates)
{
    Open("", R"(<templates><setTemplate_FolderRow size="50,40"/><setTemplate_Row size="50,20"/></templates>)");
    View().ExpandRow(0, false);
    EXPECT_EQ(Tree().GetRowItem(4)->rect().top, 41 + 21 + 21 + 41);
    View().CollapseRow(0);
    EXPECT_EQ(Tree().GetRowItem(2)->rect().top, 41 + 41);
}

TEST_F(TreeView, StaysEmptyWithoutDataOrTemplates)
{
    for (const bool hasData : {false, true}) {
        Open("show_root='1'", hasData ? "<templates><other/></templates>" : EditableTemplates, hasData ? Data : "");
        Click(L"tree");
        for (const char* key : {"Home", "End", "Down", "Left", "Right", "Return", "F2", "Del"})
            Press(key);
        EXPECT_EQ(Rows(), "");
        EXPECT_EQ(View().GetStringValue(), L"");
    }
    EXPECT_EQ(CountLogged(L"with 'setTemplate_Row' failed"), 1u);
}

TEST_F(TreeView, MayBeReleasedWhenARowEnds)
{
    const std::function<void()> waysToEndTheRow[] = {
        [this] { Drag(At(1), At(3)); },
        [this] { DoubleClick(At(0)); },
        [this] { Press("Space"); },
        [this] { Press("Left"); },
        [this] { View().SetNodeValue(make_node(L"other")); },
    };
    for (const auto& endRow : waysToEndTheRow) {
        Open("", R"(<templates><setTemplate_Row rect="0,0,200,30" drag="move" drop="add">
                 <celltext class="text" rect="0,0,100,30"/><entry control.type="edit" rect="100,0,80,20"/>
             </setTemplate_Row></templates>)");
        Click(At(0));
        View().ExpandRow(0, false);
        void* const entry = Tree().GetRowItem(1)->find_child(L"entry")->window_control.get();
        const Reaction release(entry, L"free", [this] { Root().get_items()->clear(); });
        endRow();
        EXPECT_TRUE(Root().get_items()->empty());
    }
}

// The rows' own signals can be sent, so their slots run in the middle of a click.
TEST_F(TreeView, MayBeReleasedByTheClickOfARow)
{
    struct Releaser {
        void Release() { items->clear(); }
        ItemListPtr items;
        SignalObject signalObject{this, L"Releaser"};
    };
    OpenEditable();
    Releaser releaser{Root().get_items()};
    releaser.signalObject.add_slot(make_slot<&Releaser::Release>(L"release").for_class<Releaser>());
    SignalBatch click(Tree().GetRowItem(1)->find_child(L"celltext").get(), L"onclick");
    click.set_target(&releaser, L"release");
    click.set_signal_options(false, true, 0);
    Click(At(1));
    EXPECT_TRUE(Root().get_items()->empty());
}

TEST_F(TreeView, ShowsChangesThatItIsToldOf)
{
    Open("");
    TreeViewDataProvider& provider = View().DataProvider();
    EXPECT_TRUE(provider.AddChildByPath(L"c", make_node(L"c1")) && View().AddChildRow(2));
    EXPECT_TRUE(provider.AddChild(View().GetNodeValue(), make_node(L"d")) && View().AddChildRow(NoTreeRow));
    EXPECT_TRUE(provider.UpdateByPath(L"b", ParseShortNode("<x displayname='renamed'/>")) && View().RefreshRow(1));
    EXPECT_TRUE(provider.RemoveByPath(L"a") && View().RemoveRow(0));
    EXPECT_EQ(Rows(), "renamed c .c1 d");
    EXPECT_EQ(Nodes(), "renamed(upper b1) c(c1) d");
    RunPending();
    EXPECT_EQ(ItemCount(), L"6");
}

TEST_F(TreeView, RemovingTheCurrentRowSelectsItsNeighbour)
{
    Open("");
    View().ExpandRow(0, true);
    View().SetStringValue(L"b\\B1");
    for (const char* rows :
         {"a .a1 ..deep .a2 b [.b1] c", "a .a1 ..deep .a2 [b] c", "a .a1 ..deep .a2 [c]", "[a] .a1 ..deep .a2", ""}) {
        const int32_t row = Tree().GetCurrentRow();
        View().DataProvider().RemoveNode(View().GetNodeOfRow(row));
        View().RemoveRow(row);
        EXPECT_EQ(Rows(), rows);
    }
}

// --- Random use, against a plain model

struct ModelNode {
    std::string text;
    std::string name;
    bool expanded = false;
    std::vector<std::shared_ptr<ModelNode>> children{};
};
using ModelPtr = std::shared_ptr<ModelNode>;

struct ModelRow {
    ModelPtr node;
    ModelPtr parent;
    size_t level = 0;
};

ModelPtr CollapsedCopy(const ModelNode& node)
{
    const auto copy = std::make_shared<ModelNode>(node.text, node.name);
    for (const ModelPtr& child : node.children)
        copy->children.push_back(CollapsedCopy(*child));
    return copy;
}

void SetExpandedDeep(ModelNode& node, bool expanded)
{
    node.expanded = expanded && !node.children.empty();
    for (const ModelPtr& child : node.children)
        SetExpandedDeep(*child, expanded);
}

bool Contains(const ModelPtr& top, const ModelPtr& node)
{
    return top == node ||
           std::ranges::any_of(top->children, [&](const ModelPtr& each) { return Contains(each, node); });
}

std::string Describe(const ModelNode& node)
{
    std::string text;
    for (const ModelPtr& child : node.children)
        text += (text.empty() ? "" : " ") + child->text + (child->children.empty() ? "" : "(" + Describe(*child) + ")");
    return text;
}

void ListRows(const ModelPtr& parent, size_t level, std::vector<ModelRow>& rows)
{
    for (const ModelPtr& child : parent->children) {
        rows.push_back({child, parent, level});
        if (child->expanded)
            ListRows(child, level + 1, rows);
    }
}

class RandomTree : public TreeView {
protected:
    void Refill()
    {
        m_model = std::make_shared<ModelNode>();
        const HVNodePtr data = make_node(L"data");
        Grow(*m_model, data, 3);
        View().SetNodeValue(data);
    }

    void Act()
    {
        const std::vector<ModelRow> rows = ModelRows();
        if (rows.empty() || rows.size() > 150 || Pick(60) == 0)
            return Refill();
        const int32_t row = Pick(rows.size());
        const ModelRow& chosen = rows[size_t(row)];
        Tree().SelectRow(row);
        Click(At(row));
        ASSERT_EQ(Tree().GetCurrentRow(), row);
        ASSERT_EQ(Utf8FromWide(Tree().GetRowItem(row)->find_child(L"celltext")->props.text), chosen.node->text);
        switch (Pick(8)) {
        case 0:
            Press("Num+*");
            return SetExpandedDeep(*chosen.node, true);
        case 1:
            Press("Space");
            if (chosen.node->expanded)
                return SetExpandedDeep(*chosen.node, false);
            chosen.node->expanded = !chosen.node->children.empty();
            return;
        case 2:
            View().DataProvider().RemoveNode(View().GetNodeOfRow(row));
            View().RemoveRow(row);
            return RemoveCurrent(chosen);
        case 3:
            return AddChildren(*chosen.node, row, Pick(4));
        case 4:
            chosen.node->text = NewText();
            Press("F2");
            Type(WideFromUtf8(chosen.node->text));
            return Press("Return");
        default:
            return DragNearby(rows, row, Pick(2) == 0);
        }
    }

    void Compare()
    {
        ASSERT_EQ(Nodes(), Describe(*m_model));
        std::string expected;
        const std::vector<ModelRow> rows = ModelRows();
        for (const ModelRow& row : rows)
            expected += (expected.empty() ? "" : " ") + std::string(row.level, '.') + row.node->text;
        std::string shown = Rows();
        std::erase_if(shown, [](char character) { return character == '[' || character == ']'; });
        ASSERT_EQ(shown, expected);
        const auto first = size_t(Tree().Rows().FirstRowBelow(Tree().get_scroll_offset().y));
        for (size_t row = first; row < std::min(first + 7, rows.size()); ++row) {
            const ItemPtr expander = Tree().GetRowItem(int32_t(row))->find_child(L"imgexpand");
            ASSERT_EQ(expander->is_enabled(), !rows[row].node->children.empty()) << row;
            ASSERT_EQ(expander->props.text.find(L"minus") != std::wstring::npos, rows[row].node->expanded) << row;
        }
        if (Pick(2)) {
            ASSERT_FALSE(HasStalePixels());
            ExpectFullLayout(Tree());
        }
    }

    int m_drops = 0;

private:
    int32_t Pick(size_t count) { return int32_t(m_random() % count); }
    std::string NewText() { return "n" + std::to_string(++m_texts); }

    // Few names, so that namesakes meet, and two that differ only in case.
    void Grow(ModelNode& parent, HVNodePtr parentNode, int depth)
    {
        for (const char* name : {"x", "X", "y", "z"}) {
            if (depth == 0 || Pick(3) == 0)
                continue;
            parent.children.push_back(std::make_shared<ModelNode>(NewText(), name));
            const HVNodePtr node = make_node(WideFromUtf8(name));
            TreeViewDataProvider::SetDisplayName(node, WideFromUtf8(parent.children.back()->text));
            parentNode.AddChild(node);
            Grow(*parent.children.back(), node, depth - 1);
        }
    }

    std::vector<ModelRow> ModelRows() const
    {
        std::vector<ModelRow> rows;
        ListRows(m_model, 0, rows);
        return rows;
    }

    static void Remove(const ModelRow& row)
    {
        std::erase(row.parent->children, row.node);
        row.parent->expanded = !row.parent->children.empty();
    }

    // The next sibling becomes current, else the previous one, else the parent.
    void RemoveCurrent(const ModelRow& row)
    {
        const auto& siblings = row.parent->children;
        const size_t place = size_t(std::ranges::find(siblings, row.node) - siblings.begin());
        Remove(row);
        const ModelPtr next = siblings.empty() ? row.parent : siblings[std::min(place, siblings.size() - 1)];
        const int32_t current = Tree().GetCurrentRow();
        ASSERT_EQ(current < 0 ? m_model : ModelRows().at(size_t(current)).node, next);
    }

    void AddChildren(ModelNode& parent, int32_t row, int count)
    {
        for (; count > 0; --count) {
            parent.children.push_back(std::make_shared<ModelNode>(NewText(), "added" + std::to_string(m_texts)));
            parent.expanded = true;
            const std::wstring name = WideFromUtf8(parent.children.back()->name);
            const HVNodePtr node = make_node(name);
            TreeViewDataProvider::SetDisplayName(node, WideFromUtf8(parent.children.back()->text));
            View().DataProvider().AddChild(View().GetNodeOfRow(row), node);
            View().AddChildRow(row);
        }
    }

    void DragNearby(const std::vector<ModelRow>& rows, int32_t sourceRow, bool copy)
    {
        const int32_t firstWhole = Tree().Rows().FirstRowBelow(Tree().get_scroll_offset().y + 30);
        const int32_t targetRow = std::min(firstWhole + Pick(7), int32_t(rows.size()) - 1);
        Hold(copy, false);
        Drag(At(sourceRow), At(targetRow));
        Hold(false, false);

        const ModelRow& source = rows[size_t(sourceRow)];
        const ModelPtr target = rows[size_t(targetRow)].node;
        const bool nameTaken = std::ranges::count(target->children, source.node->name, &ModelNode::name) > 0;
        if (Contains(source.node, target) || (!copy && nameTaken))
            return;
        ++m_drops;
        target->children.push_back(CollapsedCopy(*source.node));
        target->expanded = true;
        if (copy)
            target->children.back()->name = NewText();
        else
            Remove(source);
        ASSERT_EQ(ModelRows().at(size_t(Tree().GetCurrentRow())).node, target->children.back());
    }

    std::mt19937 m_random{7}; // NOLINT(cert-msc51-cpp): a failure must be repeatable
    ModelPtr m_model;
    int m_texts = 0;
};

TEST_F(RandomTree, ChangesOnlyTheNodesThatTheUserPointsAt)
{
    OpenEditable();
    Refill();
    for (int step = 0; step < 400 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        Act();
        Compare();
    }
    EXPECT_GT(m_drops, 50);
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

} // namespace
