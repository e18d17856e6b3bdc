// From a document on disk to a painted window: 100 buttons, each built from a template in another file, with a caption
// of its own, a hover look and a connection. The target is 10 ms.

#include "common/zri/zri_loader.h"
#include "platform/text.h"
#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

namespace {

using namespace ZRILibrary;

constexpr int ButtonCount = 100;

constexpr std::string_view ButtonTemplate = R"(
    <button class="shape" size="76,26" color="#0C70B8" active="1">
        <caption class="text" value="Button" size="-1,-1" alignment="fill" color="#FFFFFF" font_name="Segoe UI" font_size="9"
                 text_options="DT_CENTER,DT_VCENTER,DT_SINGLELINE"/>
        <onhover color="#2A8AD0"/>
    </button>)";

std::string Buttons(const std::wstring& templateFile)
{
    std::string text = R"(<layout background_rect="0,0,840,340" layout.type="grid" layout.cols="10">)";
    for (int number = 0; number < ButtonCount; ++number) {
        text += Utf8FromWide(FormatText(
            LR"(<b%d template="file://%s/button" onload.caption.value="Button %d" onclick="action:update_layout"/>)",
            number, templateFile.c_str(), number));
    }
    return text + "</layout>";
}

class ButtonWindow : public Scene {
public:
    ButtonWindow() { Load(m_buttons); }

    std::wstring Path() const { return m_document.Path(); }

private:
    const LayoutFile m_template{ExpandShortLayout(ButtonTemplate)};
    const std::string m_buttons = Buttons(m_template.Path());
    const LayoutFile m_document{ExpandShortLayout(m_buttons)};
};

void LoadOnly(benchmark::State& state)
{
    ButtonWindow window;
    for ([[maybe_unused]] auto iteration : state) {
        ZriLoader loader(window.Root().get_load_context());
        HRX hr = loader.load_external_item(ZRItemList::make_shared(), window.Path(), L"", true);
    }
}
BENCHMARK(LoadOnly)->Unit(benchmark::kMillisecond);

void LoadLayOutAndPaint(benchmark::State& state)
{
    ButtonWindow window;
    for ([[maybe_unused]] auto iteration : state) {
        if (!window.Root().load_layout(window.Path()))
            state.SkipWithError("the layout was not loaded");
        RedrawWindow(window.Root().get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW | RDW_ALLCHILDREN);
    }
    if (window.See().Count(RGB(0x0C, 0x70, 0xB8), window.Place(L"b99")) == 0)
        state.SkipWithError("the last button was not painted");
}
BENCHMARK(LoadLayOutAndPaint)->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
