#include "common/zri/zri_signals_dot.h"
#include "tests/foundation/loglines.h"
#include "tests/zri/signalfixture.h"

namespace {

using zri::signals::emit_signal;
using zri::signals::post_signal;
using Calls = std::vector<std::wstring>;

TEST_F(Signals, ReachTheSlotsOfTheirArguments)
{
    Receiver receiver;
    EXPECT_EQ(emit_signal(&receiver, L"on_signal"), S_OK);
    EXPECT_EQ(receiver.calls, Calls{L"signal"});
    receiver.calls.clear();
    emit_signal<int32_t>(&receiver, L"on_signal", -5);
    EXPECT_EQ(receiver.calls, (Calls{L"signal", L"int -5"}));
    receiver.calls.clear();
    EXPECT_EQ(emit_signal<std::wstring>(&receiver, L"on_int", L"5"), 0);
    EXPECT_EQ(emit_signal(&receiver, L"unknown"), 0);
    EXPECT_EQ(receiver.calls, Calls{});
}

} // namespace
