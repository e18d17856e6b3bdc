// What one move of the pointer costs while a slider or a splitter is dragged, painting included. The budget is 8 ms.

#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

namespace {

// Fails when a move leaves the item where it was: a drag that does nothing would be fast.
void DragToAndFro(benchmark::State& state, Scene& scene, const std::wstring& item)
{
    const POINT start = scene.Middle(item);
    scene.MoveTo(start);
    scene.MouseDown(start);
    LONG distance = 100;
    for ([[maybe_unused]] auto iteration : state) {
        const LONG before = scene.Place(item).left;
        distance = -distance;
        scene.MoveTo({start.x + distance, start.y});
        if (scene.Place(item).left == before) {
            state.SkipWithError("the item did not move");
            break;
        }
    }
    scene.MouseUp(start);
}

// The argument is the maximum: 500 has a notch for each value, two billion have none.
void DragSlider(benchmark::State& state)
{
    Scene scene;
    scene.Load(R"(<layout background_rect="0,0,900,580"><slider control.type="slider" rect="20,20,860,42">
                      <control.props orientation="horizontal" show_buttons="1" max_value=")" +
               std::to_string(state.range(0)) + R"(" value=")" + std::to_string(state.range(0) / 2) +
               R"("/></slider></layout>)");
    DragToAndFro(state, scene, L"thumb");
}
BENCHMARK(DragSlider)->Arg(500)->Arg(2'000'000'000)->Unit(benchmark::kMillisecond);

// Both panes are full of text, and one is a child window.
void DragSplitter(benchmark::State& state)
{
    const std::string lines = R"(<line class="text" font_name="Segoe UI" font_size="11" size="-1,22" loader.count="26"
                                       value="A line of text that fills a good part of its pane"/>)";
    Scene scene;
    scene.Load(R"(<layout background_rect="0,0,900,580"><splitter control.type="splitter" layout.type="row">
                      <left size="400,-1" clip="1" layout.type="column" layout.spacing="0">)" +
               lines + R"(</left>
                      <splitter_handle class="shape" size="6,-1"/>
                      <right control.type="zri_child_window" layout.type="column" layout.spacing="0">)" +
               lines + "</right></splitter></layout>");
    DragToAndFro(state, scene, L"splitter_handle");
}
BENCHMARK(DragSplitter)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
