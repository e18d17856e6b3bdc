// Signals between threads, and to objects that are created and destroyed meanwhile.

#include "tests/zri/signals/signalfixture.h"

#include <chrono>
#include <future>
#include <optional>

namespace {

using zri::signals::emit_signal;
using zri::signals::post_signal;
using Calls = std::vector<std::wstring>;

// Runs the action on another thread while this one processes messages. Returns the action's result.
template <class Action>
LONG RunBesideLoop(Action&& action)
{
    std::future<LONG> result = std::async(std::launch::async, action);
    while (result.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        MessageWindow::RunPending();
    return result.get();
}

TEST_F(Signals, OfAnotherThreadRunOnTheUiThreadAndReturnTheirResult)
{
    const MessageWindow window;
    Receiver receiver;
    receiver.result = E_ABORT;
    EXPECT_EQ(RunBesideLoop([&] { return emit_signal(&receiver, L"get_result"); }), E_ABORT);
    EXPECT_EQ(RunBesideLoop([&] { return post_signal<int32_t>(&receiver, L"on_int", 7); }), S_OK);
    MessageWindow::RunPending();
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"get_result", L"int 7"}));
}

TEST_F(Signals, ThatRaiseEachOtherWithoutEndAreStopped)
{
    struct Echo : Receiver {
        void OnInt(int32_t value) override
        {
            Receiver::OnInt(value);
            emit_signal<int32_t>(this, L"on_int", 1);
            emit_signal<int32_t>(this, L"on_int", 2);
        }
    };
    // A slot that opens a dialog runs until the dialog is closed.
    struct Opener : Receiver {
        void OnInt(int32_t) override
        {
            emit_signal<int32_t>(&dialog, L"on_int", 0);
            EXPECT_LT(dialog.TakeCalls().size(), 100u);
            emit_signal(&dialog, L"get_result");
            EXPECT_EQ(dialog.TakeCalls(), Calls{L"get_result"});
        }
        Echo dialog;
    };
    const MessageWindow window;
    Opener opener;
    emit_signal<int32_t>(&opener, L"on_int", 0);
    EXPECT_EQ(CountLogged(L"'on_int' is circular or too deep"), 1u);
}

TEST_F(Signals, ThatArePostedRunInOrderFromTheMessageLoop)
{
    const MessageWindow window;
    Receiver receiver;
    Receiver sender;
    ZRILibrary::connect_signal(&sender, L"start", &receiver, L"on_int");
    ZRILibrary::connect_signal(&sender, L"start", &receiver, L"on_signal");
    SignalBatch(&receiver, L"on_int").set_signal_options(true, false, 0);
    EXPECT_EQ(emit_signal<int32_t>(&sender, L"start", 1), S_OK);
    EXPECT_EQ(post_signal<int32_t>(&receiver, L"on_int", 2), S_OK);
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"signal", L"int 1"}));
    EXPECT_TRUE(zri::signals::is_signal_pending());
    MessageWindow::RunPending();
    EXPECT_FALSE(zri::signals::is_signal_pending());
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"int 1", L"int 2"}));
}

TEST_F(Signals, ToAWindowAreRaisedByItsObject)
{
    Receiver receiver;
    const MessageWindow window(&receiver);
    EXPECT_EQ(zri::signals::raise_at_window<int32_t>(window.handle, L"on_int", 1), S_OK);
    SignalBatch(window.handle, L"on_int").add_param<int32_t>(1).add_param<int32_t>(2).post();
    MessageWindow::RunPending();
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"int 1", L"int 2"})); // of two sets with equal types the last wins
}

TEST_F(Signals, ThatCannotBeDeliveredAreReleased)
{
    const HVNodePtr argument = make_node(L"argument");
    const auto countReferences = [&] { return argument.Get()->AddRef(), argument.Get()->Release(); };
    Receiver receiver;
    EXPECT_EQ(post_signal(&receiver, L"on_signal"), S_FALSE); // there is no window yet
    std::optional<MessageWindow> window(std::in_place);
    const HWND handle = window->handle;
    EXPECT_EQ(post_signal<HVNodePtr>(&receiver, L"on_signal", argument), S_OK);
    EXPECT_EQ(countReferences(), 2u);
    window.reset();
    MessageWindow::RunPending();
    EXPECT_EQ(countReferences(), 1u);
    EXPECT_EQ(zri::signals::raise_at_window<HVNodePtr>(handle, L"on_signal", argument), S_FALSE);
    EXPECT_EQ(countReferences(), 1u);
    // While the application quits, only the UI thread can still call its slots.
    EXPECT_EQ(emit_signal(&receiver, L"on_signal"), S_OK);
    EXPECT_EQ(std::async(std::launch::async, [&] { return emit_signal(&receiver, L"on_signal"); }).get(), S_FALSE);
    EXPECT_EQ(receiver.TakeCalls(), Calls{L"signal"});
}

TEST_F(Signals, ReachWhatAnEarlierSlotHasMade)
{
    struct Page {
        void Load()
        {
            control.emplace();
            ZRILibrary::connect_signal(this, L"loaded", &*control, L"on_signal");
        }
        std::optional<Receiver> control;
        SignalObject signalObject{this, L"Page"};
    };
    static const ClassSlots<Page> slots{L"Page", make_slot<&Page::Load>(L"load")};
    const MessageWindow window;
    Page page;
    ZRILibrary::connect_signal(&page, L"init", &page, L"load");
    ZRILibrary::connect_signal(&page, L"init", &page, L"loaded");
    SignalBatch(&page, L"loaded").set_signal_options(true, false, 0);
    emit_signal(&page, L"init");
    MessageWindow::RunPending();
    EXPECT_EQ(page.control->TakeCalls(), Calls{L"signal"});
}

// With the arguments of their own connection, not of a later sender at the same address.
TEST_F(Signals, ThatArePostedOutliveTheirSender)
{
    struct Item {
        SignalObjectGuard guard{this};
    };
    const MessageWindow window;
    Receiver receiver;
    std::optional<Item> item;
    for (const wchar_t* text : {L"first", L"second"}) {
        item.emplace();
        SignalBatch(&*item, L"onclick").add_param<std::wstring>(text).set_target(&receiver, L"on_text");
        post_signal(&*item, L"onclick");
    }
    item.reset();
    MessageWindow::RunPending();
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"text first", L"text second"}));
}

TEST_F(Signals, NeverReachALaterObjectAtTheSameAddress)
{
    const MessageWindow window;
    std::optional<Receiver> receiver(std::in_place);
    post_signal(&*receiver, L"on_signal");
    receiver.emplace();
    MessageWindow::RunPending();
    EXPECT_EQ(receiver->TakeCalls(), Calls{});
    post_signal(&*receiver, L"on_signal");
    MessageWindow::RunPending();
    EXPECT_EQ(receiver->TakeCalls(), Calls{L"signal"});
}

} // namespace
