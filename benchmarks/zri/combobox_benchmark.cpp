// Opening the list of a combo box, from the key to the painted popup. With 1,000 entries it may take 100 ms, and the
// time must grow in proportion to the entries.

#include "common/zri/controls/combobox/combobox.h"
#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

namespace {

void Open(benchmark::State& state, const std::string& properties, bool checkAll)
{
    Scene scene;
    scene.Load(R"(<layout><box rect="10,10,280,32" control.type="combobox"><control.props )" + properties +
               "/></box></layout>");
    auto& box = scene.ControlAt<ZRILibrary::CZriCombobox>(L"box");
    for (int64_t entry = 0; entry < state.range(0); ++entry)
        box.AddItem(L"Package " + std::to_wstring(entry));
    scene.Press("Tab");
    scene.Press("F4");
    if (checkAll)
        scene.Click(L"cmd_SelectAll");
    scene.Press("F4");

    for ([[maybe_unused]] auto iteration : state) {
        scene.Press("F4");
        state.PauseTiming();
        if (!box.is_popup_visible())
            state.SkipWithError("the list did not open");
        scene.Press("Escape");
        state.ResumeTiming();
    }
    state.SetComplexityN(state.range(0));
}

void Lengths(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(250)->Arg(1000)->Arg(4000)->Unit(benchmark::kMillisecond)->UseRealTime()->Complexity();
}

BENCHMARK_CAPTURE(Open, Editable, "", false)->Apply(Lengths);
BENCHMARK_CAPTURE(Open, Checkable, R"(readonly="1" checkable="1")", false)->Apply(Lengths);
BENCHMARK_CAPTURE(Open, AllChecked, R"(readonly="1" checkable="1")", true)->Apply(Lengths);

} // namespace

BENCHMARK_MAIN();
