// Loads layout documents that a fuzzer invents into a root window, lays them out, paints them and clicks into them.
//
// An input is in the node format, or in the short notation of the tests, where a mutation changes more.

#include "common/errorhandling/results.h"
#include "platform/environment.h"
#include "tests/zri/support/scene.h"

#include <spawn.h>

#include <cerrno>
#include <stdexcept>

namespace {

Scene* scene = nullptr;

// A document may open a modal dialog, and nobody is there to close it.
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

void Use()
{
    const HWND window = scene->Root().get_hwnd();
    RedrawWindow(window, nullptr, nullptr, RDW_INVALIDATE | RDW_UPDATENOW | RDW_ALLCHILDREN);
    scene->Click(POINT{20, 20});
    scene->Press("Tab");
    MoveWindow(window, 100, 100, 230, 170, TRUE);
    scene->RunPending();
}

} // namespace

// A document can connect to slots that start programs. The platform starts all programs through this function, so
// replacing it keeps invented commands from running.
extern "C" int posix_spawnp(pid_t*, const char*, const posix_spawn_file_actions_t*, const posix_spawnattr_t*,
                            char* const*, char* const*)
{
    return EPERM;
}

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    constexpr UINT modalLoopMilliseconds = 100;
    SetEnvironmentVariableW(L"GS_Logger_MaxSeverity", L"NONE");
    scene = new Scene; // never destroyed: the fuzzer ends the process wherever it is
    SetTimer(nullptr, 0, modalLoopMilliseconds, EndModalLoops);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (TryLoad({reinterpret_cast<const char*>(data), size}))
        Use();
    scene->Close();
    return 0;
}
