// Signal throughput. Goals: 300,000 direct signals with an int argument a second; a signal sent from another thread
// within twice the time of a bare sent message.

#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_app.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_impl.h"
#include "general/componentslib/componentslib.h"

#include <benchmark/benchmark.h>

#include <future>
#include <thread>

namespace {

struct Counter {
    void Add(int32_t value) { sum += value; }

    int64_t sum = 0;
    SignalObject signalObject{this, L"Counter"};
};

const ClassSlots<Counter> counterSlots{L"Counter", make_slot<&Counter::Add>(L"add")};

void DirectSignal(benchmark::State& state)
{
    Counter sender;
    Counter receiver;
    ZRILibrary::connect_signal(&sender, L"int_value_changed", &receiver, L"add");
    for (auto _ : state)
        zri::signals::emit_signal<int32_t>(&sender, L"int_value_changed", 1);
    if (receiver.sum != state.iterations())
        state.SkipWithError("signals were lost");
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(DirectSignal);

// Runs a UI thread while `send` runs on the calling thread.
template <class Send>
void SendToThread(benchmark::State& state, Send&& send)
{
    std::promise<HWND> created;
    std::thread receiver([&created] {
        ZRILibrary::get_application().app_start(true);
        created.set_value(ZRILibrary::get_ui_message_window());
        CMessageLoop().Run();
        ZRILibrary::get_application().app_quit();
    });
    const HWND window = created.get_future().get();
    for (auto _ : state)
        send(window);
    state.SetItemsProcessed(state.iterations());
    PostMessageW(window, WM_ZRI_POST_QUIT, 0, 0);
    receiver.join();
}

void BareMessageToThread(benchmark::State& state)
{
    SendToThread(state, [](HWND window) { SendMessageW(window, WM_USER, 0, 0); });
}
BENCHMARK(BareMessageToThread)->UseRealTime();

void SignalToThread(benchmark::State& state)
{
    Counter counter;
    SendToThread(state, [&counter](HWND) { zri::signals::emit_signal<int32_t>(&counter, L"add", 1); });
    if (counter.sum != state.iterations())
        state.SkipWithError("signals were lost");
}
BENCHMARK(SignalToThread)->UseRealTime();

} // namespace

int main(int argc, char** argv)
{
    HVNodePtr configuration = make_node(L"Include", L"ExternalSource");
    configuration.SetStringAttribute(L"File", L"ZRI.HVINC");
    HRX hr = ComponentsLibInitialize(configuration.Get(), SetAppRunning);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    ComponentsLibShutdown();
}
