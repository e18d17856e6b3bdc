// The cost of looking up and destroying components. Every UI signal looks up named instances, so one core must do at
// least two million look-ups a second.

#include "common/datalayer/nodefiles.h"
#include "general/componentslib/appeventsources.h"
#include "general/componentslib/componentlookup.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <benchmark/benchmark.h>

namespace {

class CEmptyComponent : public CComponentObjectBase, public IAppEventsSubscriber, public IShutdown {
public:
    using InterfaceMap = Interfaces<IAppEventsSubscriber, IShutdown>;

    HRESULT OnNewAppState(int32_t) override { return S_OK; }
    HRESULT Shutdown() override { return S_OK; }
};

const ComponentRegistration registration("{7D2A0E0B-5E0F-4B0C-A8B1-6E3C52E8A0D3}"_guid,
                                         &CComponentObject<CEmptyComponent>::CreateInstance);

// The library configured as in the program: one module's aliases, and an application scope besides the library's own.
class InitializedLibrary {
public:
    InitializedLibrary()
    {
        const MemoryNodeReader reader(XmlSerialization, 0, R"(<nr><n n="ComponentsRegistry">
            <n n="Modules"><n n="Module"><a n="ModulePath" v="none.so"/><n n="Components">
                <a n="Component.UI.Empty" v="{7D2A0E0B-5E0F-4B0C-A8B1-6E3C52E8A0D3}"/></n></n></n>
            <n n="Instances"><n n="UI.Empty" t="InstanceInfo"><a n="Component" v="Component.UI.Empty"/>
                <a n="ScopeTag" v="Base"/><a n="Activation" v="Deferred"/></n></n></n></nr>)");
        const std::vector<HVNodePtr> nodes = ReadAllNodes(reader.GetDeserializer());
        HRX hr = ComponentsLibInitialize(nodes[0].Get(), SetAppRunning);
    }
    ~InitializedLibrary() { ComponentsLibShutdown(); }
};

void FindNamedInstance(benchmark::State& state, const wchar_t* scopeTag)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(GetNamedInstanceAs<IAppEventsSubscriber>(L"UI.Empty", scopeTag));
    state.SetItemsProcessed(state.iterations());
}

void CreateByAlias(benchmark::State& state)
{
    for (auto _ : state) {
        CComponentPtr<IAppEventsSubscriber> component;
        HRX hr = ComponentsLibCreateInstanceByAlias(L"Component.UI.Empty", nullptr, IAppEventsSubscriber::InterfaceId,
                                                    reinterpret_cast<void**>(&component));
    }
    state.SetItemsProcessed(state.iterations());
}

// The cost for each instance must not depend on their number.
void EndInstances(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        CComponentPtr<IInstancesContainer> container;
        HRX hr = ComponentsLibCreateContainer(L"Ending", &container);
        for (int64_t i = 0; i < state.range(0); ++i)
            hr = container->SetNamedInstance(std::to_wstring(i).c_str(),
                                             CreateComponent<IShutdown, CEmptyComponent>().Get(),
                                             IInstancesContainer::Strong, nullptr);
        state.ResumeTiming();
        container->Shutdown();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

BENCHMARK_CAPTURE(FindNamedInstance, InItsScope, L"Base");
BENCHMARK_CAPTURE(FindNamedInstance, InAnyScope, nullptr);
BENCHMARK(CreateByAlias);
BENCHMARK(EndInstances)->Arg(100)->Arg(10000);

} // namespace

int main(int argc, char** argv)
{
    const InitializedLibrary library;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
