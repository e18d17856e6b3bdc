// Which connections a signal follows, and with which arguments.

#include "common/zri/signals/zri_signals_dot.h"
#include "common/zri/zri_signals_batch_utils.h"
#include "tests/zri/signals/signalfixture.h"

#include <optional>
#include <set>

namespace {

using zri::signals::emit_signal;
using ZRILibrary::connect_signal;
using Calls = std::vector<std::wstring>;

// "signal(target(...) target)", for graphs whose names differ.
std::wstring Describe(const CallGraph& signal)
{
    std::wstring text = signal.options.name;
    for (size_t i = 0; i < signal.targets.size(); ++i)
        text += (i ? L" " : L"(") + Describe(signal.targets[i]);
    return signal.targets.empty() ? text : text + L")";
}

struct Graph : testing::Test {
    std::wstring Reached(void* object, const wchar_t* name) const { return Describe(graph.call_graph(object, name)); }

    SignalGraph graph;
    int a = 0;
    int b = 0;
    int c = 0;
    int d = 0;
};

TEST_F(Graph, KeepsTheOrderOfConnectionAndNothingTwice)
{
    EXPECT_FALSE(graph.signal_exists(&a, L"s"));
    EXPECT_EQ(Reached(&a, L"s"), L"s");
    graph.connect(&a, L"s", &b, L"second");
    graph.connect(&a, L"s", &c, L"first");
    graph.connect(&a, L"s", &b, L"second");
    graph.connect(&a, L"s", &a, L"s");
    graph.connect(&c, L"first", &d, L"last");
    EXPECT_TRUE(graph.signal_exists(&a, L"s"));
    EXPECT_EQ(Reached(&a, L"s"), L"s(second first(last))");
    graph.disconnect(&a, L"s", &b, L"second");
    graph.connect(&a, L"s", &b, L"second");
    EXPECT_EQ(Reached(&a, L"s"), L"s(first(last) second)");
    graph.remove_object(&c);
    EXPECT_EQ(Reached(&a, L"s"), L"s(second)");
    graph.clear();
    EXPECT_FALSE(graph.signal_exists(&a, L"s"));
}

TEST_F(Graph, KnowsItsObjectsAndTheirSignals)
{
    EXPECT_TRUE(graph.is_empty());
    EXPECT_TRUE(graph.object_call_graph(&a).targets.empty());
    graph.add_signal(&a, L"alone");
    graph.connect(&a, L"s", &b, L"step");
    graph.connect(&b, L"step", &c, L"end");
    graph.add_signal(&a, L"s"); // it keeps its connections
    const CallGraph root = graph.call_graph(&a, L"");
    std::set<std::wstring> signals;
    for (const CallGraph& signal : root.targets)
        signals.insert(Describe(signal));
    EXPECT_EQ(root.options.target, nullptr);
    EXPECT_EQ(signals, (std::set<std::wstring>{L"alone", L"s(step(end))"}));

    graph.remove_signal(&b, L"step");
    graph.remove_signal(&b, L"unknown");
    graph.remove_signal(&d, L"unknown");
    EXPECT_EQ(Reached(&a, L"s"), L"s");
    EXPECT_FALSE(graph.signal_exists(&b, L"step"));
    EXPECT_TRUE(graph.has_object(&b));
    EXPECT_FALSE(graph.has_object(&d));
    for (int* object : {&a, &b, &c}) {
        EXPECT_FALSE(graph.is_empty());
        EXPECT_TRUE(graph.remove_object(object));
    }
    EXPECT_TRUE(graph.is_empty());
}

TEST_F(Graph, CutsCirclesButNotDiamonds)
{
    graph.connect(&a, L"s", &b, L"left");
    graph.connect(&a, L"s", &c, L"right");
    graph.connect(&b, L"left", &d, L"end");
    graph.connect(&c, L"right", &d, L"end");
    graph.connect(&d, L"end", &a, L"s");
    EXPECT_EQ(Reached(&a, L"s"), L"s(left(end) right(end))");
    EXPECT_EQ(Reached(&d, L"end"), L"end(s(left right))");
}

TEST_F(Graph, StaysSmallWhereEachSignalReachesAllOthers)
{
    int objects[40];
    for (int& from : objects)
        for (int& to : objects)
            graph.connect(&from, L"changed", &to, L"changed");
    const CallGraph reached = graph.call_graph(&objects[7], L"changed");
    EXPECT_EQ(reached.targets.size(), 39u);
    EXPECT_LE(Describe(reached).size(), 40u * 40 * std::wstring_view(L"changed()").size());
}

TEST_F(Graph, RefusesASignalThatReachesTooFar)
{
    const LogLines log;
    std::vector<int> objects(40'000);
    for (size_t i = 1; i < objects.size(); ++i)
        graph.connect(&objects[i - 1], L"next", &objects[i], L"next");
    const size_t allowed = objects.size() - MaximumSignalNesting;
    EXPECT_FALSE(graph.call_graph(&objects[allowed], L"next").is_too_deep);
    EXPECT_TRUE(log.Find(L"too deep").empty());
    const CallGraph refused = graph.call_graph(&objects[allowed - 1], L"next");
    EXPECT_EQ(log.Find(L"'next' is circular or too deep").size(), 1u);
    EXPECT_EQ(call_slots(refused, {}, 0), E_FAIL);
    EXPECT_TRUE(graph.call_graph(&objects[0], L"next").is_too_deep);
}

TEST_F(Graph, CopiesTheConnectionsOfAnObject)
{
    graph.connect(&a, L"s", &a, L"inside");
    graph.connect(&a, L"s", &c, L"outside");
    graph.connect(&d, L"x", &a, L"s");
    EXPECT_TRUE(graph.set_signal_options(&a, L"s", true, false, 20));
    graph.connect(&b, L"old", &c, L"outside");
    graph.copy_object(&a, &b);
    EXPECT_EQ(Reached(&b, L"s"), L"s(inside outside)");
    EXPECT_EQ(graph.call_graph(&b, L"s").targets[0].options.target, &b);
    EXPECT_EQ(graph.signal_options(&b, L"s").time_out, 20);
    EXPECT_EQ(Reached(&d, L"x"), L"x(s(inside outside) s(inside outside))");
    EXPECT_EQ(Reached(&b, L"old"), L"old(outside)");
    for (int* from : {&b, &a}) {
        graph.replace_object(from, &b);
        EXPECT_EQ(Reached(&b, L"s"), L"s(inside outside)");
        EXPECT_EQ(graph.signal_exists(&b, L"old"), from == &b);
    }
    const LogLines log;
    EXPECT_FALSE(graph.set_signal_options(&b, L"new", true, false, 0));
    EXPECT_EQ(log.Find(L"ZRI: non existent signal: new").size(), 1u);
}

// Three signals of one object that reach one slot, each with arguments of its own.
TEST_F(Signals, KeepTheArgumentsOfEachConnection)
{
    Receiver window;
    const auto connect = [&](const wchar_t* signal, const wchar_t* page) {
        SignalBatch(&window, signal)
            .add_param<std::wstring, std::wstring>(L"pages", page)
            .set_target(&window, L"on_texts");
    };
    connect(L"show_first", L"first");
    connect(L"show_second", L"old");
    connect(L"show_second", L"second"); // the layout was loaded again
    emit_signal(&window, L"show_first");
    emit_signal<std::wstring, std::wstring>(&window, L"show_second", L"not", L"these");
    EXPECT_EQ(window.TakeCalls(), (Calls{L"texts pages first", L"texts pages second"}));

    Receiver copy;
    zri::signals::replace_object_signals(&window, &copy);
    zri::signals::forget_object(&window);
    emit_signal(&copy, L"show_first");
    emit_signal(&window, L"show_first");
    EXPECT_EQ(copy.TakeCalls(), Calls{L"texts pages first"});
    EXPECT_EQ(window.TakeCalls(), Calls{});
}

// An argument that is destroyed with its last reference may have connections itself, and so takes the graph's lock
// again.
TEST_F(Signals, LetGoOfArgumentsThatHaveConnections)
{
    int sender = 0;
    int other = 0;
    std::weak_ptr<SignalObjectGuard> item;
    const auto connect = [&](void* from) {
        const auto guard = std::make_shared<SignalObjectGuard>(&other);
        item = guard;
        SignalBatch(from, L"start")
            .add_param(std::shared_ptr<ZRILibrary::ZRItem>(guard, nullptr))
            .set_target(&item, L"end");
    };
    const std::function<void()> endings[] = {
        [&] { connect(&sender); },
        [&] { zri::signals::forget_object(&sender); },
        [&] { zri::signals::clear_all_signals(); },
    };
    for (const auto& end : endings) {
        connect(&sender);
        const std::weak_ptr<SignalObjectGuard> held = item;
        EXPECT_FALSE(held.expired());
        end();
        EXPECT_TRUE(held.expired());
    }
}

TEST_F(Signals, LoseTheConnectionsOfWhatIsGoneOrDetached)
{
    struct Item {
        SignalObjectGuard guard{this};
    };
    Receiver receiver;
    std::optional<Item> item(std::in_place);
    const auto connect = [&] {
        connect_signal(&*item, L"onclick", &receiver, L"on_signal");
        return SignalBatch(&*item, L"onclick").signal_exists();
    };
    EXPECT_TRUE(connect());
    item.emplace(); // at the same address
    EXPECT_FALSE(SignalBatch(&*item, L"onclick").signal_exists());
    EXPECT_TRUE(connect());
    item->guard.detach();
    EXPECT_FALSE(SignalBatch(&*item, L"onclick").signal_exists());
    EXPECT_FALSE(item->guard.is_attached());
}

TEST_F(Signals, FollowChainsAndOptions)
{
    Receiver receiver;
    connect_signal(&receiver, L"start", &receiver, L"step");
    connect_signal(&receiver, L"step", &receiver, L"on_signal");
    connect_signal(&receiver, L"start", &receiver, L"get_result");
    EXPECT_TRUE(SignalBatch(&receiver, L"start").has_connected_slot());
    EXPECT_FALSE(SignalBatch(&receiver, L"unknown").has_connected_slot());
    emit_signal(&receiver, L"start");
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"signal", L"get_result"}));
    emit_signal(&receiver, L"");
    EXPECT_EQ(receiver.TakeCalls(), Calls{});

    signal_graph()->set_signal_disabled(&receiver, L"step", true);
    emit_signal(&receiver, L"start");
    EXPECT_EQ(receiver.TakeCalls(), Calls{L"get_result"});
    EXPECT_EQ(emit_signal(&receiver, L"step"), S_FALSE);
}

TEST_F(Signals, AreDrawnForTheDeveloper)
{
    Receiver receiver;
    EXPECT_EQ(ZRILibrary::call_graph_to_dot({{.name = L"alone", .target = reinterpret_cast<void*>(0x1F)}, {}}),
              L"digraph g {\ngraph [ rankdir=LR, ranksep=3 ];\nnode [ fontsize=8; shape=record ];\n"
              L"\"object_0\" [ label = \"<path>  | <class>  | <addr> 0000001f | <alone> alone\"];\n\n}");
    connect_signal(&receiver, L"onclick", &receiver, L"on_signal");
    const std::wstring text = ZRILibrary::call_graph_to_dot(signal_graph()->call_graph(&receiver, L"onclick"));
    EXPECT_NE(text.find(L"\"object_0\":onclick -> \"object_0\":on_signal [];"), text.npos);
    EXPECT_NE(text.find(L" | <on_signal> on_signal | <onclick> onclick\"];"), text.npos);
    EXPECT_NE(text.find(L"<class> Receiver::"), text.npos);
}

// The named instances are looked up on demand, lost when the components library shuts down, and looked up again.
TEST_F(Signals, DoNothingWithoutTheComponentsLibrary)
{
    Receiver receiver;
    connect_signal(&receiver, L"start", &receiver, L"on_signal");
    ComponentsLibShutdown();
    EXPECT_EQ(CountLogged(L"ZRI: SignalSlots.Holder ref released"), 1u);
    EXPECT_EQ(CountLogged(L"ZRI: dangling signals"), 1u);
    EXPECT_EQ(emit_signal(&receiver, L"start"), S_FALSE);
    EXPECT_EQ(CountLogged(L"ZRI: SignalSlots.SignalGraph ref acquire failed"), 1u);
    StartComponents();
    EXPECT_EQ(emit_signal(&receiver, L"start"), S_OK);
    EXPECT_EQ(CountLogged(L"ZRI: SignalSlots.Holder ref acquired"), 2u);
    EXPECT_EQ(receiver.TakeCalls(), Calls{L"signal"});
}

} // namespace
