// Message throughput. Goals: two million posted messages a second on one thread, and ten thousand completed sends a
// second between two threads.

#include "tests/platform/user/testwindow.h"

#include <benchmark/benchmark.h>

#include <future>
#include <thread>

namespace {

HWND CreateReceiver()
{
    return CreateTestWindow(L"Receiver", DefWindowProcW, 0, HWND_MESSAGE);
}

void PostAndDispatch(benchmark::State& state)
{
    constexpr int batch = 1000;
    const HWND window = CreateReceiver();
    for (auto _ : state) {
        for (int index = 0; index < batch; ++index)
            PostMessageW(window, WM_USER, 0, 0);
        MSG message;
        for (int index = 0; index < batch; ++index) {
            GetMessageW(&message, nullptr, 0, 0);
            DispatchMessageW(&message);
        }
    }
    state.SetItemsProcessed(state.iterations() * batch);
    DestroyWindow(window);
}
BENCHMARK(PostAndDispatch);

void SendBetweenThreads(benchmark::State& state)
{
    std::promise<HWND> created;
    std::thread receiver([&created] {
        created.set_value(CreateReceiver());
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0) > 0)
            DispatchMessageW(&message);
    });
    const HWND window = created.get_future().get();
    for (auto _ : state)
        SendMessageW(window, WM_USER, 0, 0);
    state.SetItemsProcessed(state.iterations());
    PostMessageW(window, WM_QUIT, 0, 0);
    receiver.join();
}
BENCHMARK(SendBetweenThreads)->UseRealTime();

} // namespace

BENCHMARK_MAIN();
