// What a long list costs: rows of ten items, cloned from a template with a hover look and a connection.

#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

namespace {

using namespace ZRILibrary;

class Rows : public Scene {
public:
    Rows()
    {
        Load(R"(<layout>
                    <row size="400,24" layout.type="row" visible="0" onclick="action:update_layout">
                        <cell class="text" value="Some text of a cell" size="40,24" loader.count="9"/>
                        <onhover class="shape" color="#DEF1FF"/>
                    </row>
                </layout>)");
    }

    ItemListPtr Make(int64_t count) const
    {
        const ItemPtr row = Item(L"row");
        ItemListPtr list = ZRItemList::make_shared();
        for (int64_t index = 0; index < count; ++index)
            list->insert_clone(row);
        return list;
    }
};

void CloneAndDestroyRows(benchmark::State& state)
{
    const Rows rows;
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(rows.Make(state.range(0)));
}
BENCHMARK(CloneAndDestroyRows)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

void FindRowOfLastCell(benchmark::State& state)
{
    const Rows rows;
    const ItemListPtr list = rows.Make(state.range(0));
    const ItemPtr cell = list->back()->children->back();
    for ([[maybe_unused]] auto iteration : state)
        benchmark::DoNotOptimize(list->find_top_level(cell));
}
BENCHMARK(FindRowOfLastCell)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
