// The rule of ScrollingRows, at random and beside a plain model: exactly the rows that are in view, current or hold
// what the user entered have items, and each item shows its own entry, wherever that is after a change of the rows.

#include "common/zri/controls/rowview/scrollingrows.h"
#include "common/zri/zri_utils.h"
#include "tests/zri/support/layoutfixture.h"

#include <random>

namespace {

using namespace ZRILibrary;

constexpr LONG RowHeight = 20;
constexpr LONG ViewHeight = 110; // the last row in view is cut off
constexpr COLORREF CurrentColor = RGB(255, 0, 0);

class Rows final : public ScrollingRows {
public:
    explicit Rows(ItemPtr prototype)
        : ScrollingRows({L"TestRows", ChildStyle})
        , m_prototype(std::move(prototype))
        , m_look(std::exchange(m_prototype->pressed_item, nullptr))
    {
    }

    void Show(std::vector<HVNodePtr> nodes, int32_t nextCurrentRow)
    {
        m_nodes = std::move(nodes);
        FollowNodes(nextCurrentRow);
        FillRowsAgain();
        update_scrollbars();
    }
    std::vector<int32_t> RowsWithItems() const
    {
        std::vector<int32_t> rows;
        for (const auto& [index, row] : m_rowItems)
            rows.push_back(index);
        return rows;
    }
    int32_t RowCount() const override { return int32_t(m_nodes.size()); }
    RECT RowRect(int32_t row) const override { return {0, row * RowHeight, 170, (row + 1) * RowHeight}; }
    RECT calc_layout_bounds(const RECT&) override { return ContentRect(); }

    int changes = 0; // of the current row

private:
    ItemPtr CreateRowItem(int32_t) override { return clone_item(m_prototype); }
    void FillRowItem(int32_t row, const ItemPtr& item) override
    {
        item->find_child(L"name")->set_text(m_nodes[size_t(row)].GetName());
    }
    void OnCurrentRowChanged() override { ++changes; }
    HVNodePtr GetRowNode(int32_t row) const override { return m_nodes[size_t(row)]; }
    int32_t RowAt(LONG y) const override { return y / RowHeight; }
    LONG RowPitch() const override { return RowHeight; }
    RECT ContentRect() const override { return {0, 0, 170, RowCount() * RowHeight}; }
    std::vector<Look> LooksOfCurrentRow(const ItemPtr& item) const override { return {{item, m_look}}; }
    HVNodePtr FindReloaded(const Row& row) const override
    {
        const auto found =
            std::ranges::find(m_nodes, row.node.GetName(), [](const auto& node) { return node.GetName(); });
        return found == m_nodes.end() ? nullptr : *found;
    }

    ItemPtr m_prototype;
    ItemPtr m_look;
    std::vector<HVNodePtr> m_nodes;
};

struct Entry {
    HVNodePtr node;
    std::wstring typed{};
};

class ScrollingRowsTest : public LayoutFixture {
protected:
    void SetUp() override
    {
        Load(R"(<layout><row rect="0,0,200,20" visible="0">
                    <name class="text" rect="0,0,80,20"/><entry control.type="edit" rect="80,0,80,20"/>
                    <onclick><name color="#FF0000"/></onclick>
                </row></layout>)");
        m_rows = std::make_shared<Rows>(clone_item(Item(L"row")));
        m_rows->set_hwnd(Root().get_hwnd());
        ASSERT_TRUE(m_rows->on_init());
        SetWindowPos(m_rows->get_hwnd(), nullptr, 0, 0, 200, ViewHeight, SWP_SHOWWINDOW);
    }
    void TearDown() override { m_rows->on_free(); }

    int32_t Below(size_t limit) { return int32_t(m_random() % std::max<size_t>(limit, 1)); }

    void Show()
    {
        std::vector<HVNodePtr> nodes;
        for (const Entry& entry : m_model)
            nodes.push_back(entry.node);
        // Without its entry, the place of the current row counts, or the last place.
        const int32_t place = std::min(m_rows->GetCurrentRow(), int32_t(m_model.size()) - 1);
        const auto current =
            std::ranges::find(m_model, m_current, [](const Entry& each) { return each.node.GetName(); });
        if (current == m_model.end())
            m_current = place < 0 ? std::wstring() : m_model[size_t(place)].node.GetName();
        m_rows->Show(std::move(nodes), m_rows->GetCurrentRow());
    }

    void Step()
    {
        const int32_t row = Below(m_model.size());
        switch (Below(9)) {
        case 0:
        case 1:
            for (int count = Below(4); count >= 0; --count)
                m_model.insert(m_model.begin() + Below(m_model.size() + 1),
                               {make_node(L"n" + std::to_wstring(++m_names))});
            return Show();
        case 2:
            m_model.erase(m_model.begin() + row,
                          m_model.begin() + std::min<ptrdiff_t>(row + Below(3), std::ssize(m_model)));
            return Show();
        case 3:
            std::ranges::shuffle(m_model, m_random);
            return Show();
        case 4: // the data is loaded again
            for (Entry& entry : m_model)
                entry.node = entry.node.Clone();
            return Show();
        case 5:
            m_rows->SetScrollOffset(0, row * RowHeight);
            return;
        case 6:
            m_rows->SetCurrentRow(row);
            m_current = m_model.empty() ? std::wstring() : m_model[size_t(row)].node.GetName();
            return;
        default:
            if (const ItemPtr item = m_rows->RowItem(row)) {
                m_model[size_t(row)].typed = Below(3) ? L"typed " + std::to_wstring(Below(100)) : L"";
                set_zri_item_text(item->find_child(L"entry"), m_model[size_t(row)].typed, nullptr);
            }
        }
    }

    void Compare()
    {
        m_rows->layout_items();
        const LONG top = m_rows->get_scroll_offset().y;
        std::vector<int32_t> expected;
        int32_t current = -1;
        for (int32_t row = 0; row < std::ssize(m_model); ++row) {
            const Entry& entry = m_model[size_t(row)];
            if (entry.node.GetName() == m_current)
                current = row;
            const bool isInView = (row + 1) * RowHeight > top && row * RowHeight <= top + ViewHeight;
            if (isInView || row == current || !entry.typed.empty())
                expected.push_back(row);
        }
        ASSERT_EQ(m_rows->GetCurrentRow(), current);
        ASSERT_EQ(m_rows->RowsWithItems(), expected);
        ASSERT_EQ(m_rows->get_items()->size(), expected.size());
        for (const int32_t row : expected) {
            const ItemPtr item = m_rows->RowItem(row);
            const ItemPtr name = item->find_child(L"name");
            ASSERT_EQ(name->props.text, m_model[size_t(row)].node.GetName());
            ASSERT_EQ(name->props.color, row == current ? CurrentColor : color_not_set);
            ASSERT_EQ(item->find_child(L"entry")->get_window_text(), m_model[size_t(row)].typed);
            ASSERT_EQ(item->rect().top, row * RowHeight);
        }
    }

    std::shared_ptr<Rows> m_rows;

private:
    std::mt19937 m_random{3}; // NOLINT(cert-msc51-cpp): a failure must repeat
    std::vector<Entry> m_model;
    std::wstring m_current; // the name of the current row's entry
    int m_names = 0;
};

TEST_F(ScrollingRowsTest, AgreeWithAPlainModel)
{
    for (int step = 0; step < 2000 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        Step();
        Compare();
    }
    EXPECT_GT(m_rows->changes, 100);
}

} // namespace
