// The tree view beside QTreeWidget, on the same data and in a window of the same size: folders of 100 rows, all
// expanded. Every figure includes painting the window.

#include "common/zri/controls/zritreeview/zritreeview.h"
#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

#include <QApplication>
#include <QScrollBar>
#include <QTreeWidget>

namespace {

using namespace ZRILibrary;

constexpr int RowsPerFolder = 100;

HVNodePtr MakeData(int64_t rows)
{
    HVNodePtr root = make_node(L"Packages", L"root");
    HVNodePtr folder;
    for (int row = 0; row < rows; ++row) {
        const std::wstring number = std::to_wstring(row);
        if (row % RowsPerFolder == 0)
            root.AddChild(folder = make_node(L"Package " + number, L"folder"));
        else
            folder.AddChild(make_node(L"Fragment " + number));
    }
    return root;
}

class OurTree : Scene {
public:
    OurTree()
    {
        Load(R"(<layout background_rect="0,0,600,600">
                    <tree control.type="treeview" rect="0,0,600,600"><control.props show_root="1"/></tree>
                </layout>)");
    }

    void Fill(const HVNodePtr& data)
    {
        View().SetNodeValue(data);
        View().ExpandRow(0, true);
    }
    // Adds the rows to the last folder of an expanded tree.
    void AddRowByRow(int64_t count)
    {
        HVNodePtr root = make_node(L"Packages", L"root");
        root.AddChild(make_node(L"Package", L"folder"));
        Fill(root);
        ZRITreeView& view = View(); // finding it takes longer than adding a row
        for (int64_t row = 0; row < count; ++row) {
            view.DataProvider().AddChild(root.GetChildByIndex(0), make_node(L"Fragment " + std::to_wstring(row)));
            view.AddChildRow(1);
        }
    }
    void Scroll(bool down) { View().TreeCtrl()->Scroll(SB_VERT, down ? SB_LINEDOWN : SB_LINEUP); }
    void Select(int row) { View().SelectRow(row); }
    void Paint() { RunPending(); }

private:
    ZRITreeView& View() const { return ControlAt<ZRITreeView>(L"tree"); }
};

class QtTree : Scene {
public:
    QtTree()
    {
        Load("<layout/>"); // starts the toolkit
        m_tree.emplace();
        m_tree->setHeaderHidden(true);
        m_tree->setUniformRowHeights(true);
        m_tree->setStyleSheet("QTreeView::item { height: 31px }");
        m_tree->resize(600, 600);
        m_tree->show();
    }

    void Fill(const HVNodePtr& data)
    {
        m_tree->clear();
        m_rows.clear();
        m_tree->addTopLevelItem(MakeItem(data));
        m_tree->expandAll();
    }
    void AddRowByRow(int64_t count)
    {
        m_tree->clear();
        m_rows.clear();
        auto* const folder = new QTreeWidgetItem({QStringLiteral("Package")});
        m_tree->addTopLevelItem(folder);
        folder->setExpanded(true);
        for (int64_t row = 0; row < count; ++row)
            folder->addChild(new QTreeWidgetItem({QStringLiteral("Fragment %1").arg(row)}));
    }
    void Scroll(bool down)
    {
        m_tree->verticalScrollBar()->triggerAction(down ? QScrollBar::SliderSingleStepAdd
                                                        : QScrollBar::SliderSingleStepSub);
    }
    void Select(int row) { m_tree->setCurrentItem(m_rows.at(size_t(row))); }
    void Paint() { QApplication::processEvents(); }

private:
    QTreeWidgetItem* MakeItem(const HVNodePtr& node)
    {
        auto* const item = new QTreeWidgetItem({QString::fromStdWString(node.GetName())});
        m_rows.push_back(item);
        node.ForEachChild([&](const HVNodePtr& child) { item->addChild(MakeItem(child)); });
        return item;
    }

    std::optional<QTreeWidget> m_tree;
    std::vector<QTreeWidgetItem*> m_rows;
};

// Times `step` on a filled tree whose middle row is selected.
template <class Tree, class Step>
void Measure(benchmark::State& state, const Step& step)
{
    Tree tree;
    const HVNodePtr data = MakeData(state.range(0));
    tree.Fill(data);
    tree.Select(int(state.range(0) / 2));
    tree.Paint();
    bool forwards = false;
    for ([[maybe_unused]] auto iteration : state) {
        forwards = !forwards;
        step(tree, data, forwards);
        tree.Paint();
    }
}

template <class Tree>
void FillAndShow(benchmark::State& state)
{
    Measure<Tree>(state, [](Tree& tree, const HVNodePtr& data, bool) { tree.Fill(data); });
}

template <class Tree>
void AddRowByRow(benchmark::State& state)
{
    Measure<Tree>(state, [&](Tree& tree, const HVNodePtr&, bool) { tree.AddRowByRow(state.range(0)); });
}

template <class Tree>
void ScrollStep(benchmark::State& state)
{
    Measure<Tree>(state, [](Tree& tree, const HVNodePtr&, bool down) { tree.Scroll(down); });
}

template <class Tree>
void SelectionChange(benchmark::State& state)
{
    Measure<Tree>(state, [&](Tree& tree, const HVNodePtr&, bool up) { tree.Select(int(state.range(0) / 2) - up); });
}

void Lengths(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK(FillAndShow<OurTree>)->Apply(Lengths);
BENCHMARK(FillAndShow<QtTree>)->Apply(Lengths);
BENCHMARK(AddRowByRow<OurTree>)->Apply(Lengths);
BENCHMARK(AddRowByRow<QtTree>)->Apply(Lengths);
BENCHMARK(ScrollStep<OurTree>)->Apply(Lengths);
BENCHMARK(ScrollStep<QtTree>)->Apply(Lengths);
BENCHMARK(SelectionChange<OurTree>)->Apply(Lengths);
BENCHMARK(SelectionChange<QtTree>)->Apply(Lengths);

} // namespace

BENCHMARK_MAIN();
