#include "general/componentslib/appexecutionmgr.h"

#include "general/componentslib/componentlookup.h"
#include "platform/text.h"
#include "tests/componentslib/configurationtext.h"
#include "tests/componentslib/probe.h"

#include <gtest/gtest.h>

#include <condition_variable>
#include <thread>

namespace {

using namespace std::chrono_literals;

using InstancePtr = CComponentPtr<IComponentBase>;

class CErrorSubscriber : public CComponentObjectBase, public IAppErrorStateSubscriber {
public:
    using InterfaceMap = Interfaces<IAppErrorStateSubscriber>;
    using React = std::function<void(int32_t previous, int32_t state, const HVNodePtr& errors)>;

    explicit CErrorSubscriber(React react) : m_react(std::move(react)) {}

    HRESULT OnErrorStateChanged(int32_t previous, int32_t state, IHVNode* errors) override
    {
        m_react(previous, state, errors);
        return E_FAIL; // ignored
    }

private:
    const React m_react;
};

// Records the notifications that subscribers receive, on any thread.
class Record {
public:
    void Add(const std::string& event)
    {
        const std::lock_guard lock(m_mutex);
        m_events += event;
        m_added.notify_all();
    }

    std::string Take()
    {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_events, {});
    }

    bool WaitFor(const std::string& events)
    {
        std::unique_lock lock(m_mutex);
        return m_added.wait_for(lock, 30s, [&] { return m_events == events; });
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_added;
    std::string m_events;
};

class AppExecutionMgr : public testing::Test {
protected:
    ~AppExecutionMgr() override
    {
        m_control.Reset();
        ComponentsLibShutdown();
        EXPECT_EQ(CProbe::alive, 0);
    }

    void Initialize(const std::string& appExecution)
    {
        const std::string configuration = "<n n='Configuration'><n n='AppExecution'>" + appExecution + "</n></n>";
        HRX hr = ComponentsLibInitialize(ParseNode(configuration).Get(), 0);
        m_control = GetNamedInstanceAs<IAppExecutionControl>(L"Base.AppExecutionMgr");
    }

    static std::string Items(const std::string& list, const std::vector<std::string>& names)
    {
        std::string text = "<n n='" + list + "'>";
        for (const std::string& name : names)
            text += "<n n='" + name + "' t='InstanceItem'/>";
        return text + "</n>";
    }

    void Register(const wchar_t* name, std::function<HRESULT(int32_t state)> newAppState)
    {
        const InstancePtr instance = MakeProbe({.newAppState = std::move(newAppState)});
        HRX hr = ComponentsLibSetNamedInstance(name, L"Base", instance.Get(), IInstancesContainer::Strong, nullptr);
    }

    auto Recorder(const std::string& name)
    {
        return [this, name](int32_t state) { return m_record.Add(name + std::to_string(state) + " "), S_OK; };
    }

    template <class Interface>
    CComponentPtr<Interface> As() const
    {
        CComponentPtr<Interface> found;
        HRX hr = m_control.QueryInterface(found);
        return found;
    }

    int32_t GetState() const
    {
        int32_t state = -1;
        HRX hr = As<IAppExecutionState>()->GetCurrentAppState(&state);
        return state;
    }

    void SubscribeToErrors(CErrorSubscriber::React react)
    {
        const auto subscriber = CreateComponent<IAppErrorStateSubscriber, CErrorSubscriber>(std::move(react));
        HRX hr = As<IAppEventSources>()->Subscribe(IAppErrorStateSubscriber::InterfaceId, subscriber.Get());
    }

    static std::string NamesBelow(const HVNodePtr& node)
    {
        std::string names;
        node.ForEachChild(
            [&](const HVNodePtr& child) { names += " " + Utf8FromWide(child.GetName()) + NamesBelow(child); });
        return names;
    }

    void RecordErrors()
    {
        SubscribeToErrors([this](int32_t previous, int32_t state, const HVNodePtr& errors) {
            m_record.Add(std::to_string(previous) + std::to_string(state) + (errors ? NamesBelow(errors) : ""));
        });
    }

    CComponentPtr<IAppExecutionControl> m_control;
    Record m_record;
};

TEST_F(AppExecutionMgr, ReportsEveryStateUpAndDown)
{
    Initialize(Items("AppEventSubscribers", {"configured"}));
    Register(L"configured", Recorder("c"));
    const auto events = As<IAppEventSources>();
    for (const char* name : {"a", "b"})
        EXPECT_EQ(
            events->Subscribe(IAppEventsSubscriber::InterfaceId, MakeProbe({.newAppState = Recorder(name)}).Get()),
            S_OK);
    EXPECT_EQ(events->Subscribe(IShutdown::InterfaceId, events.Get()), E_NOINTERFACE);

    EXPECT_EQ(m_control->AppStop(), S_OK);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(GetState(), AppInitial);
        EXPECT_EQ(m_control->AppStart(), S_OK);
        EXPECT_EQ(m_control->AppStart(), S_OK);
        EXPECT_EQ(GetState(), AppStarted);
        EXPECT_EQ(m_record.Take(), "a2 b2 c2 a3 b3 c3 a4 b4 c4 ");
        EXPECT_TRUE(GetNamedInstanceOrNull<IComponentBase>(L"configured", L"Base"));
        EXPECT_EQ(m_control->AppSetRunning(), S_OK);
        EXPECT_EQ(GetState(), AppRunning);
        EXPECT_TRUE(m_record.WaitFor("c5 "));
        EXPECT_EQ(m_control->AppStop(), S_OK);
        EXPECT_EQ(m_record.Take(), "c5 b6 a6 ");
    }
    EXPECT_EQ(As<IAppExecutionState>()->GetCurrentAppState(nullptr), E_POINTER);
}

TEST_F(AppExecutionMgr, FailedStartCanBeRepeated)
{
    Initialize(Items("AppEventSubscribers", {"configured"}) + Items("ActivateOnStarting", {"needed"}));
    int32_t failing = AppInitialized;
    Register(L"configured", [&](int32_t state) { return state == failing ? E_ABORT : S_OK; });
    EXPECT_EQ(m_control->AppStart(), E_ABORT);
    EXPECT_EQ(GetState(), AppInitial);
    EXPECT_EQ(m_control->AppStart(), E_ABORT); // the first start's scopes do not interfere
    failing = AppStarted;
    EXPECT_EQ(m_control->AppStart(), HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
    EXPECT_EQ(GetState(), AppInitialized);
    Register(L"needed", [](int32_t) { return S_OK; });
    EXPECT_EQ(m_control->AppStart(), E_ABORT);
    failing = 0;
    EXPECT_EQ(m_control->AppStart(), S_OK);
    EXPECT_EQ(GetState(), AppStarted);
}

TEST_F(AppExecutionMgr, StopCutsAStartShort)
{
    Initialize(Items("AppEventSubscribers", {"first", "second"}));
    std::thread stopping;
    std::chrono::milliseconds delay = 1ms;
    bool stopsItself = false;
    Register(L"first", [&](int32_t state) {
        if (state != AppStarting)
            return S_OK;
        stopping = std::thread([&] { EXPECT_EQ(m_control->AppStop(), S_OK); });
        std::this_thread::sleep_for(delay); // for the stop to be requested
        return stopsItself ? m_control->AppStop() : S_OK;
    });
    Register(L"second", Recorder(""));
    for (const bool nestedStop : {false, true}) { // a nested stop must not cancel the other one
        stopsItself = nestedStop;
        std::string told;
        for (delay = 1ms; told != "2 " && delay < 10s; delay *= 2) {
            EXPECT_EQ(m_control->AppSetRunning(), S_OK);
            stopping.join();
            EXPECT_EQ(GetState(), AppInitial);
            told = m_record.Take();
        }
        EXPECT_EQ(told, "2 ");
    }
}

TEST_F(AppExecutionMgr, ErrorStateFollowsTheReports)
{
    Initialize("");
    RecordErrors();
    const auto errors = As<IAppExecutionState>();
    const HVNodePtr error = ParseNode("<n n='E'><n n='detail'/></n>");
    const HVNodePtr otherError = ParseNode("<n n='E'><n n='other'/></n>");
    const struct {
        const wchar_t* source;
        HVNodePtr error;
        const char* told;
    } reports[] = {
        {L"A\\B", nullptr, ""}, {L"A\\B", error, "01 A_B detail"},
        {L"A\\B", error, ""},   {L"C", error, ""},
        {L"A\\B", nullptr, ""}, {L"C", otherError, ""},
        {L"C", nullptr, "10"},  {L"C", error, "01 C detail"},
    };
    for (const auto& report : reports) {
        EXPECT_EQ(errors->ReportRecoverableError(report.source, report.error.Get()), S_OK);
        EXPECT_EQ(m_record.Take(), report.told);
    }
    EXPECT_EQ(errors->ReportRecoverableError(nullptr, error.Get()), E_POINTER);
    EXPECT_EQ(errors->ReportFatalError(nullptr, error.Get()), E_POINTER);
    EXPECT_EQ(errors->ReportFatalError(L"F", error.Get()), S_OK);
    EXPECT_EQ(m_record.Take(), "12 detail");
    EXPECT_EQ(errors->ReportFatalError(L"F", nullptr), S_OK);
    EXPECT_EQ(errors->ReportRecoverableError(L"C", error.Get()), S_OK);
    EXPECT_EQ(m_record.Take(), "");

    EXPECT_EQ(m_control->AppStart(), S_OK); // a new start clears them
    EXPECT_EQ(errors->ReportFatalError(L"F", nullptr), S_OK);
    EXPECT_EQ(m_record.Take(), "02");
}

TEST_F(AppExecutionMgr, ErrorSubscriberMayWaitForAThreadThatReports)
{
    Initialize("");
    const auto errors = As<IAppExecutionState>();
    SubscribeToErrors([&](int32_t, int32_t state, const HVNodePtr&) {
        if (state == AppRecoverableError)
            std::thread([&] { errors->ReportRecoverableError(L"A", nullptr); }).join();
    });
    RecordErrors(); // is still notified in the right order
    EXPECT_EQ(errors->ReportRecoverableError(L"A", make_node(L"E").Get()), S_OK);
    EXPECT_EQ(m_record.Take(), "0110");
}

TEST_F(AppExecutionMgr, ReportOfRunningIsRepeatedUntilItSucceeds)
{
    Initialize("<a n='ReportRunningMinRetryIntervalS' v='1'/><a n='ReportRunningMaxRetryIntervalS' v='0'/>"
               "<a n='ReportRunningWarningTimeoutS' v='0'/>" +
               Items("AppEventSubscribers", {"fickle", "steady"}) + Items("ActivateOnRunning", {"late"}));
    std::atomic<int> failures{1};
    Register(L"fickle", [&](int32_t state) { return state == AppRunning && failures-- > 0 ? E_FAIL : S_OK; });
    std::atomic<int> calls{0};
    Register(L"steady", [&](int32_t state) { return calls += state == AppRunning, S_OK; });
    EXPECT_EQ(m_control->AppStart(), S_OK);
    RecordErrors();
    EXPECT_EQ(m_control->AppSetRunning(), S_OK);
    const std::string reported = "01 {1A19B803-FE39-47B0-B843-DCCAB7F7D55D} late";
    EXPECT_TRUE(m_record.WaitFor(reported));
    Register(L"late", [](int32_t) { return S_OK; });
    EXPECT_TRUE(m_record.WaitFor(reported + "10"));
    EXPECT_EQ(failures, -1);
    EXPECT_EQ(calls, 1);
}

TEST_F(AppExecutionMgr, ReadsItsConfiguration)
{
    Initialize("<n n='GlobalScopes'><n n='B' t='ScopeTagItem'><a n='Priority' t='3' v='2'/></n>"
               "<n n='A' t='ScopeTagItem'/><n n='other' t='InstanceItem'/></n>"
               "<a n='ReportRunningMaxRetryIntervalS' v='120'/>" +
               Items("ActivateOnRunning", {"x", "y"}));
    const AppExecutionConfig config = LoadAppExecutionConfig();
    EXPECT_EQ(config.globalScopeTags, (std::vector<std::wstring>{L"A", L"B"}));
    EXPECT_EQ(config.activations.at(AppRunning), (std::vector<std::wstring>{L"x", L"y"}));
    EXPECT_EQ(config.minimumRetryInterval, 10s);
    EXPECT_EQ(config.maximumRetryInterval, 120s);
    EXPECT_EQ(config.warningTimeout, 300s);

    ComponentsLibShutdown();
    ASSERT_EQ(ComponentsLibInitialize(nullptr, 0), S_OK);
    EXPECT_EQ(LoadAppExecutionConfig().globalScopeTags, std::vector<std::wstring>{L"Global"});
}

// Subscribers are added, report and are destroyed while the application starts and stops.
TEST_F(AppExecutionMgr, ManyThreads)
{
    Initialize("");
    const auto events = As<IAppEventSources>();
    const auto errors = As<IAppExecutionState>();
    const HVNodePtr error = make_node(L"E");
    SubscribeToErrors([&](int32_t, int32_t, const HVNodePtr&) { errors->ReportRecoverableError(L"own", nullptr); });
    std::atomic<bool> stop{false};
    std::vector<std::thread> threads;
    for (const wchar_t* source : {L"a", L"b", L"c"})
        threads.emplace_back([&, source] {
            while (!stop) {
                const auto report = [&, source](int32_t) { return errors->ReportRecoverableError(source, nullptr); };
                const InstancePtr subscriber = MakeProbe({.newAppState = report});
                const auto reference = QueryWeakReference(subscriber.Get());
                EXPECT_EQ(events->Subscribe(IAppEventsSubscriber::InterfaceId, reference.Get()), S_OK);
                EXPECT_EQ(errors->ReportRecoverableError(source, error.Get()), S_OK);
            }
        });
    for (int i = 0; i < 100; ++i) {
        EXPECT_EQ(m_control->AppSetRunning(), S_OK);
        EXPECT_EQ(m_control->AppStop(), S_OK);
    }
    stop = true;
    for (std::thread& thread : threads)
        thread.join();
}

} // namespace
