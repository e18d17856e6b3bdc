// Random use of both list views beside a plain model. After each step the rows on the screen and the data must agree
// with the model, so a deletion that hits another node than the one shown is found at once, and so is a text that was
// typed into a row and then lost, or given to another row, and a selection that does not follow its entry. The layout
// must be the one that the list has when everything is laid out again.

#include "platform/text.h"
#include "tests/zri/listview/listfixture.h"
#include "tests/zri/support/fulllayout.h"

#include <random>

namespace {

using namespace ZRILibrary;

struct Entry {
    int serial = 0;                    // the order in the data
    std::array<std::wstring, 2> cells; // the first is unique
    bool isGroup = false;
    std::wstring typed{}; // into the row's edit
    std::vector<Entry> children{};
};
using Entries = std::vector<Entry>;
using Indices = std::vector<int32_t>;

void SortEntries(Entries& entries, const std::function<bool(const Entry&, const Entry&)>& before)
{
    std::ranges::stable_sort(entries, before);
    for (Entry& entry : entries)
        SortEntries(entry.children, before);
}

void EraseEntry(Entries& entries, int serial)
{
    std::erase_if(entries, [&](const Entry& entry) { return entry.serial == serial; });
    for (Entry& entry : entries)
        EraseEntry(entry.children, serial);
}

void Flatten(Entries& entries, std::vector<Entry*>& rows)
{
    for (Entry& entry : entries) {
        rows.push_back(&entry);
        Flatten(entry.children, rows);
    }
}

void CollectNames(const HVNodePtr& node, std::set<std::wstring>& names)
{
    for (const HVNodePtr& child : node.GetChildren()) {
        names.insert(child.GetStringAttribute(L"name"));
        CollectNames(child, names);
    }
}

class RandomList : public ListFixture, public testing::WithParamInterface<const char*> {
protected:
    int Below(int limit) { return int(m_random() % unsigned(std::max(limit, 1))); }

    std::vector<Entry*> ModelRows()
    {
        std::vector<Entry*> rows;
        Flatten(m_model, rows);
        return rows;
    }

    std::wstring NewName(int serial) { return std::to_wstring(Below(90) + 10) + L"-" + std::to_wstring(serial); }

    // Node names repeat from level to level, but not in other data.
    Entries MakeEntries(HVNodePtr& parent, int count, int levelsBelow)
    {
        Entries entries(static_cast<size_t>(count));
        for (Entry& entry : entries) {
            entry.serial = ++m_serial;
            entry.cells = {NewName(entry.serial), std::wstring(size_t(Below(2)), L"aAbBc"[Below(5)])};
            entry.isGroup = levelsBelow > 0 && Below(2) == 0;
            HVNodePtr node = make_node(std::to_wstring(parent.GetChildCount()) + L" of " + std::to_wstring(m_fills));
            node.SetStringAttribute(L"name", entry.cells[0]);
            node.SetBoolAttribute(L"showinrow", entry.isGroup);
            if (!entry.cells[1].empty())
                node.SetStringAttribute(L"kind", entry.cells[1]);
            parent.AddChild(node);
            entry.children = MakeEntries(node, levelsBelow > 0 ? Below(4) : 0, levelsBelow - 1);
        }
        return entries;
    }

    void SortModel()
    {
        const auto text = [&](const Entry& entry) {
            return entry.isGroup && m_column > 0 ? std::wstring() : entry.cells[size_t(m_column)];
        };
        SortEntries(m_model, [&](const Entry& first, const Entry& second) {
            return CompareNoCase(text(first), text(second)) * (m_descending ? -1 : 1) < 0;
        });
    }

    void NoteChangedData()
    {
        SortEntries(m_model, [](const Entry& first, const Entry& second) { return first.serial < second.serial; });
        if (m_column >= 0)
            SortModel();
    }

    void Refill()
    {
        const bool grouped = GetParam() == std::string("grouplistview");
        ++m_fills;
        m_data = make_node(L"data");
        m_model = MakeEntries(m_data, Below(grouped ? 12 : 60), grouped ? 2 : 0);
        NoteChangedData();
        View().SetNodeValue(m_data);
    }

    // The same entries come as new nodes, some with another value, and one more above.
    void Reload()
    {
        HVNodePtr reloaded = make_node(L"data");
        Entry first = MakeEntries(reloaded, 1, 0).front();
        first.serial = --m_firstSerial;
        reloaded.GetChildren().front().SetName(NodeNameKind::OwnName, L"first" + std::to_wstring(-m_firstSerial));
        for (const HVNodePtr& node : m_data.GetChildren()) {
            HVNodePtr entry = node.Clone();
            if (Below(2)) {
                entry.SetStringAttribute(L"kind", L"new");
                const auto hasName = [name = entry.GetStringAttribute(L"name")](const Entry& each) {
                    return each.cells[0] == name;
                };
                std::ranges::find_if(m_model, hasName)->cells[1] = L"new";
            }
            reloaded.AddChild(entry);
        }
        m_data = reloaded;
        m_model.push_back(first);
        NoteChangedData();
        View().SetNodeValue(m_data);
        m_followsSelection = true;
    }

    void AddRowByRow()
    {
        for (int count = Below(6); count > 0; --count) {
            HVNodePtr aside = make_node(L"aside"); // a node has one parent
            m_model.push_back(MakeEntries(aside, 1, 0).front());
            HVNodePtr node = aside.GetChildren().front();
            aside.RemoveChild(node);
            node.SetName(NodeNameKind::OwnName, L"added" + std::to_wstring(m_serial));
            View().DataProvider().AddNode(node);
            View().StartFill(CZriListCtrl::AllRows);
        }
        m_followsSelection = true;
    }

    void Shrink()
    {
        SortEntries(m_model, [](const Entry& first, const Entry& second) { return first.serial < second.serial; });
        for (const auto kept = size_t(Below(int(m_model.size()))); m_model.size() > kept; m_model.pop_back())
            m_data.RemoveChild(m_data.GetChildren().back());
        NoteChangedData();
        View().UpdateListView();
        m_followsSelection = true;
    }

    void SortByCaption()
    {
        const int column = Below(2);
        m_descending = column == m_column && !m_descending;
        m_column = column;
        SortModel();
        Click(InHeader(column));
        m_followsSelection = true;
    }

    Indices RowsInView() const
    {
        Indices rows;
        const RECT area{0, 24, 450, 274};
        for (int row = 0; row < List().RowCount(); ++row) {
            if (PtInRect(&area, OnRow(row)))
                rows.push_back(row);
        }
        return rows;
    }

    void UseRow(int action)
    {
        const Indices rows = RowsInView();
        if (rows.empty())
            return;
        const int row = rows[size_t(Below(int(rows.size())))];
        Entry& entry = *ModelRows()[size_t(row)];
        const int serial = entry.serial;
        Hold(Below(4) == 0, Below(4) == 0);
        std::optional<Reaction> rename;
        if (action == 0 && Below(2)) {
            const std::wstring name = entry.cells[0] = NewName(serial);
            NoteChangedData();
            rename.emplace(&View(), L"list_item_dbl_click", [this, row, name] {
                View().DataProvider().GetDataNodeByRowIndex(row).SetStringAttribute(L"name", name);
                View().UpdateListView();
            });
        }
        action == 0 ? DoubleClick(OnRow(row)) : Click(OnRow(row));
        Hold(false, false);
        ASSERT_EQ(ModelRows().at(size_t(List().SelectedIndex()))->serial, serial);
        if (action == 1) {
            EraseEntry(m_model, serial);
            NoteChangedData();
            Press("Delete");
        }
    }

    void TypeIntoRow()
    {
        const Indices rows = RowsInView();
        if (rows.empty())
            return;
        const int row = rows[size_t(Below(int(rows.size())))];
        Entry& entry = *ModelRows()[size_t(row)];
        if (entry.isGroup)
            return;
        Click(InRow(row, L"entry"));
        Type(L"x");
        entry.typed += L"x";
    }

    void Step()
    {
        m_followsSelection = false;
        static constexpr const char* keys[] = {"Up", "Down", "PgUp", "PgDown", "Home", "End", "Return", "Ctrl+A"};
        const int choice = Below(25);
        if (choice < 9)
            UseRow(choice % 3);
        else if (choice < 12)
            SortByCaption();
        else if (choice < 15)
            Press(keys[Below(std::size(keys))]);
        else if (choice < 17)
            TurnWheel({100, 100}, Below(9) - 4);
        else if (choice == 17)
            Below(2) ? Shrink() : Reload();
        else if (choice == 18)
            AddRowByRow();
        else if (choice > 19)
            TypeIntoRow();
        else
            Refill();
    }

    void Compare()
    {
        const std::vector<Entry*> rows = ModelRows();
        const int count = int(rows.size());
        ASSERT_EQ(ItemCount(), std::to_wstring(count));
        for (const int row : RowsInView()) {
            ASSERT_EQ(Text(row), rows[size_t(row)]->cells[0]) << row;
            ASSERT_EQ(ShownRow(row)->rect().top, List().RowRect(row).top);
            ASSERT_EQ(ShownRow(row)->find_child(L"entry")->get_window_text(), rows[size_t(row)]->typed) << row;
        }
        const int selected = List().SelectedIndex();
        ASSERT_LT(std::max(selected, List().ExpandedIndex()), count);
        const auto before = std::ranges::find(rows, m_selected, &Entry::serial);
        ASSERT_TRUE(!m_followsSelection || before == rows.end() || selected == before - rows.begin()) << selected;
        m_selected = selected < 0 ? 0 : rows[size_t(selected)]->serial;
        ASSERT_TRUE(List().SelectedRows().empty() || List().SelectedRows().back() < count);
        ASSERT_LE(List().get_scroll_offset().y, std::max(List().ContentHeight() - 250, 0));
        if (Below(2)) {
            ASSERT_FALSE(HasStalePixels());
            ExpectFullLayout(List());
        }

        std::set<std::wstring> expected;
        std::set<std::wstring> stored;
        for (const Entry* const entry : rows)
            expected.insert(entry->cells[0]);
        CollectNames(m_data, stored);
        ASSERT_EQ(stored, expected);
    }

private:
    std::mt19937 m_random{1}; // NOLINT(cert-msc51-cpp): a failure must repeat
    HVNodePtr m_data;
    Entries m_model; // in the order of the screen
    int m_fills = 0;
    int m_serial = 0;
    int m_firstSerial = 0;
    int m_selected = 0;              // the serial of the current row
    bool m_followsSelection = false; // the last step has changed no selection
    int m_column = -1;
    bool m_descending = false;
};

TEST_P(RandomList, AgreesWithAPlainModel)
{
    const LayoutFile templates(ExpandShortLayout(R"(<templates>
        <setTemplate_Header template="file://listview.xml/templates/setTemplate_Header"/>
        <setTemplate_Row1Line template="file://listview.xml/templates/setTemplate_Row1Line"/>
        <setTemplate_Expanded_Row1Line template="file://listview.xml/templates/setTemplate_Expanded_Row1Line"/>
        <setTemplate_Row1CellItem template="file://listview.xml/templates/setTemplate_Row1CellItem"/>
        <setTemplate_RowCellItem2 rect="0,0,80,25">
            <entry control.type="edit" rect="10,2,60,20" active="1"/>
        </setTemplate_RowCellItem2></templates>)"));
    LoadList("multiselect='1' xml='file://" + Utf8FromWide(templates.Path()) + "'", Headers, GetParam());
    Refill();
    for (int step = 0; step < 500 && !HasFailure(); ++step) {
        ASSERT_NO_FATAL_FAILURE(Step()) << "step " << step;
        ASSERT_NO_FATAL_FAILURE(Compare()) << "step " << step;
    }
    EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
}

INSTANTIATE_TEST_SUITE_P(Views, RandomList, testing::Values("listview", "grouplistview"));

} // namespace
