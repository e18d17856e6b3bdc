// How fast item lists are laid out, beside the toolkit's grid with as many spacers. Goals: 1,000 items in 2 ms, and
// 10,000 in at most 15 times that. The container changes its size for every pass, as while a window is resized.

#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "tests/zri/support/scene.h"

#include <QGridLayout>
#include <benchmark/benchmark.h>

using namespace ZRILibrary;

namespace {

constexpr int GridColumns = 10;

RECT ContainerFor(int pass)
{
    return {0, 0, 400'000 + pass % 2, 400'000};
}

// Every other item has no width, and so stretches.
void Items(benchmark::State& state, LayoutKind kind)
{
    const LayoutListPtr layout = create_default_layout();
    layout->add(create_layout(kind));
    if (kind == LayoutKind::grid)
        layout->set_cols(GridColumns);
    ZRItemList list(layout);
    for (int index = 0; index < state.range(0); ++index)
        list.add_new_item()->set_layout_rect({0, 0, index % 2 ? unset_size : 20, 20});

    int pass = 0;
    for (auto _ : state)
        list.arrange(ContainerFor(pass++), {});
    if (list.back()->rect().left == 0 && list.back()->rect().top == 0)
        state.SkipWithError("the items were not placed");
}

void ToolkitGrid(benchmark::State& state)
{
    QGridLayout grid;
    for (int index = 0; index < state.range(0); ++index) {
        grid.addItem(
            new QSpacerItem(20, 20, index % 2 ? QSizePolicy::Expanding : QSizePolicy::Fixed, QSizePolicy::Fixed),
            index / GridColumns, index % GridColumns);
    }
    int pass = 0;
    for (auto _ : state) {
        const RECT rect = ContainerFor(pass++);
        grid.invalidate(); // item lists keep nothing between passes either
        grid.setGeometry({0, 0, rect.right, rect.bottom});
    }
}

void Sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Items, row, LayoutKind::row)->Apply(Sizes);
BENCHMARK_CAPTURE(Items, column, LayoutKind::column)->Apply(Sizes);
BENCHMARK_CAPTURE(Items, grid, LayoutKind::grid)->Apply(Sizes);
BENCHMARK_CAPTURE(Items, flow, LayoutKind::flow)->Apply(Sizes);
BENCHMARK(ToolkitGrid)->Apply(Sizes);

} // namespace

int main(int argc, char** argv)
{
    benchmark::Initialize(&argc, argv);
    const Scene scene;
    benchmark::RunSpecifiedBenchmarks();
}
