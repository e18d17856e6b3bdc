// The list views beside QTreeWidget, with the same rows of five columns in a window of the same size. Every time
// includes painting.

#include "common/zri/controls/zrilistview/zrilistctrl.h"
#include "common/zri/controls/zrilistview/zrilistview.h"
#include "tests/zri/support/scene.h"

#include <QApplication>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTreeWidget>
#include <benchmark/benchmark.h>

namespace {

using namespace ZRILibrary;

constexpr int ColumnCount = 5;
constexpr int GroupSize = 50;
constexpr int RowsPerTick = 100;

std::wstring CellText(int64_t row, int column)
{
    return L"Package " + std::to_wstring((row + column) * 7919 % 100003);
}

HVNodePtr MakeData(int64_t rowCount, bool grouped, const std::wstring& namePrefix = {})
{
    HVNodePtr data = make_node(L"data");
    HVNodePtr group;
    for (int64_t row = 0; row < rowCount; ++row) {
        HVNodePtr node = make_node(namePrefix + std::to_wstring(row));
        for (int column = 0; column < ColumnCount; ++column)
            node.SetStringAttribute(L"c" + std::to_wstring(column), CellText(row, column));
        const bool startsGroup = grouped && row % GroupSize == 0;
        node.SetBoolAttribute(L"showinrow", startsGroup);
        (grouped && !startsGroup ? group : data).AddChild(node);
        if (startsGroup)
            group = node;
    }
    return data;
}

template <bool Grouped>
class OurList {
public:
    explicit OurList(int64_t rowCount) : m_data(MakeData(rowCount, Grouped)) {}

    void Show()
    {
        m_scene.Load(
            std::string(R"(<layout background_rect="0,0,800,600"><view rect="0,0,800,600" active="1" control.type=")") +
            (Grouped ? "grouplistview" : "listview") + R"("><control.props><headers showinrow.attrname="c0">
                         <A attrname="c0"/><B attrname="c1"/><C attrname="c2"/><D attrname="c3"/><E attrname="c4"/>
                     </headers></control.props></view></layout>)");
        Fill();
        View().FocusList();
    }
    void Fill()
    {
        View().ClearRows();
        View().SetNodeValue(m_data);
        m_scene.RunPending();
    }
    void FillRowByRow()
    {
        CZriListViewBase& view = View(); // finding it takes longer than adding a row
        view.SetNodeValue(make_node(L"data"));
        for (const HVNodePtr& row : m_data.GetChildren()) {
            view.DataProvider().AddNode(row.Clone());
            view.StartFill(CZriListCtrl::AllRows);
        }
        m_scene.RunPending();
    }
    void TickRows()
    {
        CZriListCtrl& list = View().ListControl();
        for (int row = 0; row < list.RowCount(); row += RowsPerTick)
            list.RowItem(row)->set_raw_state(ZRItemState::pressed, true);
        m_otherData = MakeData(list.RowCount(), Grouped, ++m_loads % 2 ? L"other" : L"");
    }
    void LoadOtherData()
    {
        std::swap(m_data, m_otherData);
        View().SetNodeValue(m_data);
        m_scene.RunPending();
    }
    void ScrollTo(int row)
    {
        View().ListControl().SetScrollPos(SB_VERT, View().ListControl().RowRect(row).top, true);
        m_scene.RunPending();
    }
    void Press(bool down) { m_scene.Press(down ? "Down" : "Up"); }
    void Sort(int column)
    {
        View().SortBy(column, false);
        m_scene.RunPending();
    }

private:
    CZriListViewBase& View() const { return m_scene.ControlAt<CZriListViewBase>(L"view"); }

    Scene m_scene;
    HVNodePtr m_data;
    HVNodePtr m_otherData;
    int m_loads = 0;
};
using Flat = OurList<false>;
using Grouped = OurList<true>;

class QtList {
public:
    explicit QtList(int64_t rowCount) : m_rows(size_t(rowCount))
    {
        m_scene.Load("<layout/>"); // starts the toolkit
        m_scene.Close();
        for (int64_t row = 0; row < rowCount; ++row) {
            for (int column = 0; column < ColumnCount; ++column)
                m_rows[size_t(row)].append(QString::fromStdWString(CellText(row, column)));
        }
    }

    void Show()
    {
        m_tree = std::make_unique<QTreeWidget>();
        m_tree->setColumnCount(ColumnCount);
        m_tree->setUniformRowHeights(true);
        m_tree->resize(800, 600);
        m_tree->show();
        Fill();
    }
    void Fill()
    {
        m_tree->clear();
        QList<QTreeWidgetItem*> items;
        for (const QStringList& cells : m_rows)
            items.append(new QTreeWidgetItem(cells));
        m_tree->addTopLevelItems(items);
        Paint();
    }
    void FillRowByRow()
    {
        m_tree->clear();
        for (const QStringList& cells : m_rows)
            m_tree->addTopLevelItem(new QTreeWidgetItem(cells));
        Paint();
    }
    void TickRows()
    {
        for (int row = 0; row < m_tree->topLevelItemCount(); row += RowsPerTick)
            m_tree->topLevelItem(row)->setCheckState(0, Qt::Checked);
    }
    void LoadOtherData() { Fill(); }
    void ScrollTo(int row)
    {
        m_tree->verticalScrollBar()->setValue(row);
        Paint();
    }
    void Press(bool down)
    {
        QKeyEvent key(QEvent::KeyPress, down ? Qt::Key_Down : Qt::Key_Up, Qt::NoModifier);
        QApplication::sendEvent(m_tree.get(), &key);
        Paint();
    }
    void Sort(int column)
    {
        m_tree->sortItems(column, Qt::AscendingOrder);
        Paint();
    }

private:
    // The first round lays out, the second paints.
    static void Paint()
    {
        QApplication::processEvents();
        QApplication::processEvents();
    }

    Scene m_scene;
    std::vector<QStringList> m_rows;
    std::unique_ptr<QTreeWidget> m_tree;
};

// Runs `step` (list, number of the step) on a list that is shown.
template <class List, class Step>
void Measure(benchmark::State& state, const Step& step)
{
    List list(state.range(0));
    list.Show();
    int number = 0;
    for ([[maybe_unused]] auto iteration : state)
        step(list, ++number);
}

// From nothing to a painted window with all rows.
template <class List>
void FirstScreen(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int) { list.Show(); });
}

template <class List>
void Fill(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int) { list.Fill(); });
}

// A group is added with all of its rows.
template <class List>
void FillRowByRow(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int) { list.FillRowByRow(); });
}

// What the user ticked belongs to entries that are gone then.
template <class List>
void LoadOverTickedRows(benchmark::State& state)
{
    List list(state.range(0));
    list.Show();
    for ([[maybe_unused]] auto iteration : state) {
        state.PauseTiming();
        list.TickRows();
        state.ResumeTiming();
        list.LoadOtherData();
    }
}

template <class List>
void ScrollStep(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int number) { list.ScrollTo(number * 3 % 900); });
}

template <class List>
void ScrollJump(benchmark::State& state)
{
    Measure<List>(state, [&](List& list, int number) { list.ScrollTo(int(number * int64_t(7919) % state.range(0))); });
}

template <class List>
void SelectionChange(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int number) { list.Press(number / 900 % 2 == 0); });
}

template <class List>
void Sort(benchmark::State& state)
{
    Measure<List>(state, [](List& list, int number) { list.Sort(number % 2); });
}

void Lengths(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->UseRealTime();
}

#define BENCHMARK_LISTS(function)                                                                                      \
    BENCHMARK_TEMPLATE(function, Flat)->Apply(Lengths);                                                                \
    BENCHMARK_TEMPLATE(function, Grouped)->Apply(Lengths);                                                             \
    BENCHMARK_TEMPLATE(function, QtList)->Apply(Lengths)

BENCHMARK_LISTS(FirstScreen);
BENCHMARK_LISTS(Fill);
BENCHMARK_LISTS(FillRowByRow);
BENCHMARK_LISTS(LoadOverTickedRows);
BENCHMARK_LISTS(ScrollStep);
BENCHMARK_LISTS(ScrollJump);
BENCHMARK_LISTS(SelectionChange);
BENCHMARK_LISTS(Sort);

} // namespace

BENCHMARK_MAIN();
