// Loads layout documents that a fuzzer invents into a root window, lays them out, paints them and uses them.
//
// An input is in the node format, or in the short notation of the tests, where a mutation changes more.

#include "common/errorhandling/results.h"
#include "platform/clock.h"
#include "platform/environment.h"
#include "tests/zri/support/scene.h"

#include <stdexcept>

namespace {

Scene* scene = nullptr;

// A document may open a modal dialog, which no user will close.
void EndModalLoops(HWND, UINT, UINT_PTR, DWORD)
{
    PostQuitMessage(0);
}

bool TryLoad(std::string_view document)
{
    try {
        if (document.starts_with("<nr"))
            scene->LoadDocument(document);
        else
            scene->Load(document);
        return true;
    } catch (const HRX&) {
        return false;
    } catch (const std::runtime_error&) {
        return false;
    }
}

// Each repaint of windows of the largest size takes seconds here, and together they would look like a hang. So no
// further action begins after `deadline`.
void Use(uint64_t deadline)
{
    const HWND window = scene->Root().get_hwnd();
    const std::function<void()> actions[] = {
        [&] { RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW | RDW_ALLCHILDREN); },
        [] {
            scene->Click(POINT{20, 20});
        },
        [] { scene->Press("Down"); },
        [] { scene->Press("Return"); },
        [] { scene->Press("Tab"); },
        [] { scene->Press("Delete"); },
        [] { scene->Type(L"1"); },
        [] {
            scene->Drag({20, 20}, {100, 60});
        },
        [] {
            scene->Click(POINT{20, 20}, Scene::Button::Right);
        },
        [&] { MoveWindow(window, 100, 100, 230, 170, TRUE); },
        [] { scene->RunPending(); },
    };
    for (const auto& action : actions) {
        if (GetTickCount64() < deadline)
            action();
    }
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    constexpr UINT modalLoopMilliseconds = 100;
    SetEnvironmentVariableW(L"GS_Logger_MaxSeverity", L"NONE");
    scene = new Scene; // never destroyed: the fuzzer may exit at any point
    SetTimer(nullptr, 0, modalLoopMilliseconds, EndModalLoops);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    constexpr uint64_t useMilliseconds = 500;
    const uint64_t deadline = GetTickCount64() + useMilliseconds;
    if (TryLoad({reinterpret_cast<const char*>(data), size}))
        Use(deadline);
    scene->Close();
    return 0;
}
