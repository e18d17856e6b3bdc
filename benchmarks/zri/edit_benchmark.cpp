// Very long texts in the text boxes: pasting one, and working in it afterwards. The argument is the text's length. Also
// rich text that changes its format again and again; there the argument is the number of changes.

#include "common/zri/controls/common/ui_utils.h"
#include "tests/zri/support/scene.h"

#include <benchmark/benchmark.h>

namespace {

struct Named {
    const char* name;
    const char* value;
};

constexpr Named Controls[]{
    {"Line", R"(t="edit")"},
    {"Password", R"(t="edit.password")"},
    {"Wrapped", R"(t="edit" edit_style_flags="ES_MULTILINE" scrollbars="1")"},
    {"Unwrapped", R"(t="edit" edit_style_flags="ES_MULTILINE,ES_AUTOHSCROLL" scrollbars="1")"},
    {"Rich", R"(t="rich_edit" autourldetect="3")"},
};

// Each is repeated until the text is long enough.
constexpr Named Texts[]{
    {"Lines", "Some words, and a link to https://a.example/page in each line.\n"},
    {"Words", "one long paragraph "},
    {"Word", "a"},
};

class Editing : public Scene {
public:
    Editing(const std::string& control, std::string_view piece, size_t length)
    {
        Load(R"(<layout><box rect="10,10,380,280" active="1"><control )" + control + "/></box></layout>");
        Click(L"box");
        std::wstring text;
        while (text.size() < length)
            text.append(piece.begin(), piece.end());
        UI_Utils::SetClipboardText(nullptr, text);
    }
};

void Paste(benchmark::State& state, const char* control, const char* piece)
{
    for ([[maybe_unused]] auto iteration : state) {
        state.PauseTiming();
        Editing editing(control, piece, size_t(state.range(0)));
        state.ResumeTiming();
        editing.Press("Ctrl+V");
    }
}

void Type(benchmark::State& state, const char* control, const char* piece)
{
    Editing editing(control, piece, size_t(state.range(0)));
    editing.Press("Ctrl+V");
    for ([[maybe_unused]] auto iteration : state)
        editing.Type(L"x");
}

void Move(benchmark::State& state, const char* control, const char* piece)
{
    Editing editing(control, piece, size_t(state.range(0)));
    editing.Press("Ctrl+V");
    for ([[maybe_unused]] auto iteration : state)
        editing.Press("Shift+Left");
}

void ReadFormats(benchmark::State& state)
{
    Editing editing(R"(t="rich_edit")", "x", 1);
    std::wstring text = L"{\\rtf1 ";
    for (int64_t i = 0; i < state.range(0); ++i)
        text += L"{\\b a}b ";
    for ([[maybe_unused]] auto iteration : state)
        editing.ControlAt(L"box").SetStringValue(text + L"}");
}

} // namespace

int main(int count, char** arguments)
{
    for (const auto& [action, function] : {std::pair("Paste", &Paste), {"Type", &Type}, {"Move", &Move}}) {
        for (const Named& control : Controls) {
            for (const Named& text : Texts) {
                const std::string name = std::string(action) + "/" + control.name + "/" + text.name;
                benchmark::RegisterBenchmark(name.c_str(), function, control.value, text.value)
                    ->Arg(50'000)
                    ->Arg(250'000)
                    ->Arg(1'000'000)
                    ->Iterations(1)
                    ->Unit(benchmark::kMillisecond);
            }
        }
    }
    benchmark::RegisterBenchmark("Read/Formats", &ReadFormats)
        ->Arg(800)
        ->Arg(8'000)
        ->Arg(80'000)
        ->Iterations(1)
        ->Unit(benchmark::kMillisecond);
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
