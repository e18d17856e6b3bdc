// How a signal's arguments reach the slot methods.

#include "tests/zri/signals/signalfixture.h"

#include <optional>

namespace {

using zri::signals::emit_signal;
using Calls = std::vector<std::wstring>;
using ItemPtr = std::shared_ptr<ZRILibrary::ZRItem>;

ItemPtr MakeItem()
{
    const auto item = std::make_shared<int>();
    return {item, reinterpret_cast<ZRILibrary::ZRItem*>(item.get())};
}

TEST_F(Signals, CallTheSlotsOfTheirArgumentsAndThoseWithout)
{
    Receiver receiver;
    EXPECT_EQ(emit_signal(&receiver, L"on_signal"), S_OK);
    EXPECT_EQ(receiver.TakeCalls(), Calls{L"signal"});
    emit_signal<int32_t>(&receiver, L"on_signal", -5);
    EXPECT_EQ(receiver.TakeCalls(), (Calls{L"signal", L"int -5"}));
    EXPECT_EQ(emit_signal<std::wstring>(&receiver, L"on_int", L"5"), 0);
    EXPECT_EQ(emit_signal(&receiver, L"unknown"), 0);
    EXPECT_EQ(receiver.TakeCalls(), Calls{});
}

template <class... Args>
void ExpectToArrive(const Args&... arguments)
{
    const SignalParamsPtr params = make_params<Args...>(arguments...);
    EXPECT_EQ(params->signature_id(), params_signature_hash<Args...>());
    EXPECT_EQ(read_params<Args...>(*params), std::make_tuple(arguments...));
}

TEST(SignalParams, ArriveAsTheyWereSent)
{
    ExpectToArrive();
    ExpectToArrive(true, false);
    ExpectToArrive(int32_t(-1), INT32_MIN, true);
    ExpectToArrive(int64_t(-1), std::wstring(L"a\u00e4\U0001F600"));
    ExpectToArrive(UINT64_MAX, int32_t(1), int32_t(2));
    ExpectToArrive(std::wstring(), std::wstring(L"\\b"), std::wstring(L"c"));
    ExpectToArrive(std::vector<int32_t>{3, -2, 1});
    ExpectToArrive(std::vector<std::wstring>{L"a", L""});
    ExpectToArrive(std::wstring(L"path"), MakeItem());
    EXPECT_NE(params_signature_hash<int32_t>(), (params_signature_hash<int32_t, int32_t>()));
}

TEST(SignalParams, KeepNodesAndItemsAlive)
{
    HVNodePtr node = make_node(L"Data");
    IHVNode* const address = node.Get();
    SignalParamsPtr params = make_params<HVNodePtr>(node);
    node.Release();
    node = std::get<0>(read_params<HVNodePtr>(*params));
    EXPECT_EQ(node.Get(), address);
    params.reset();
    EXPECT_EQ(address->AddRef(), 2u);
    address->Release();

    const ItemPtr item = MakeItem();
    params = make_params<ItemPtr>(item);
    EXPECT_EQ(item.use_count(), 2);
    params.reset();
    EXPECT_EQ(item.use_count(), 1);
}

// The first non-zero result stops the signal. A slot's HRX is reported by its own object and counts as 0.
TEST_F(Signals, ReturnTheResultOfTheirSlots)
{
    Receiver first;
    Receiver second;
    Receiver sender;
    ZRILibrary::connect_signal(&sender, L"ask", &first, L"get_result");
    ZRILibrary::connect_signal(&sender, L"ask", &second, L"get_result");
    EXPECT_EQ(emit_signal(&sender, L"ask"), 0);
    EXPECT_EQ(first.TakeCalls().size() + second.TakeCalls().size(), 2u);
    first.result = E_ABORT;
    EXPECT_EQ(emit_signal(&sender, L"ask"), E_ABORT);
    EXPECT_EQ(first.TakeCalls().size(), 1u);
    EXPECT_EQ(second.TakeCalls().size(), 0u);

    ZRILibrary::connect_signal(&sender, L"try", &first, L"fail");
    ZRILibrary::connect_signal(&sender, L"try", &second, L"on_signal");
    for (const bool failsToShow : {false, true}) {
        first.failsToShow = failsToShow;
        EXPECT_EQ(emit_signal(&sender, L"try"), 0);
        EXPECT_EQ(first.TakeCalls(), Calls{L"error 80070005"});
        EXPECT_EQ(second.TakeCalls(), Calls{L"signal"});
        EXPECT_EQ(CountLogged(L"MethodCaller<class Receiver,void>::call_method failed: 0x80070005"), 1u + failsToShow);
        EXPECT_EQ(CountLogged(L"MethodCaller<class Receiver,long,class HRES const &>::call_method failed: "),
                  failsToShow);
    }
    EXPECT_EQ(emit_signal(&first, L"fail_otherwise"), S_FALSE);
    EXPECT_EQ(first.TakeCalls(), Calls{L"error 80004005"});
    EXPECT_EQ(CountLogged(L"call_method failed: 0x80004005 no luck"), 1u);
}

struct FirstBase {
    int32_t first = 0;
};
struct SecondBase {
    void SetSecond(int32_t value) { second = value; }
    int32_t second = 0;
};
struct TwoBases : FirstBase, SecondBase {
    SignalObject signalObject{this, L"TwoBases"};
};
const ClassSlots<TwoBases> twoBasesSlots{L"TwoBases", make_slot<&TwoBases::SetSecond>(L"set")};

TEST_F(Signals, ReachAMethodInheritedFromASecondBase)
{
    TwoBases object;
    emit_signal<int32_t>(&object, L"set", 7);
    EXPECT_EQ(object.first, 0);
    EXPECT_EQ(object.second, 7);
}

struct Derived : Receiver {
    void OnInt(int32_t value) override { calls.push_back(FormatText(L"derived int %d", value)); }
    void OnDerived() { calls.push_back(L"derived"); }
    LONG OnDerived(const std::wstring& text)
    {
        calls.push_back(L"derived " + text);
        return 0;
    }

    SignalObject derivedSignalObject{this, L"Derived"};
};

void derived_call(Derived* object, bool flag)
{
    object->calls.push_back(flag ? L"function true" : L"function false");
}

const ClassSlots<Derived> derivedSlots{
    L"Derived",
    make_slot<&Derived::OnText>(L"on_int"),
    make_slot<&derived_call>(L"on_flag"),
};
const ClassSlots<Derived> moreDerivedSlots{
    L"Derived",
    make_slot<overload<>(&Derived::OnDerived)>(L"on_derived"),
    make_slot<overload<const std::wstring&>(&Derived::OnDerived)>(L"on_derived"),
    make_slot<&Derived::OnSignal>(L"on_derived"),
};

TEST_F(Signals, KnowTheSlotsOfAllClassesAndOfOneObject)
{
    std::optional<Derived> object(std::in_place);
    Derived other;
    EXPECT_EQ(CountLogged(L"Slot 'Derived::"), 1u); // one name and one signature twice, found once
    emit_signal<int32_t>(&*object, L"on_int", 1);
    emit_signal<std::wstring>(&*object, L"on_int", L"one");
    emit_signal<bool>(&*object, L"on_flag", true);
    emit_signal<std::wstring>(&*object, L"on_derived", L"text");
    EXPECT_EQ(object->TakeCalls(),
              (Calls{L"derived int 1", L"text one", L"function true", L"derived", L"derived text"}));

    EXPECT_TRUE(object->signalObject.add_slot(make_slot<&Receiver::OnSignal>(L"own").for_class<Receiver>()));
    EXPECT_FALSE(object->signalObject.add_slot(make_slot<&Receiver::Fail>(L"own").for_class<Receiver>()));
    emit_signal(&*object, L"own");
    emit_signal(&other, L"own");
    EXPECT_EQ(object->TakeCalls(), Calls{L"signal"});
    EXPECT_EQ(other.TakeCalls(), Calls{});

    const SlotHandle slot = make_slot<&Receiver::OnSignal>(L"own").for_class<Receiver>();
    Derived* const address = &*object;
    object.reset();
    EXPECT_EQ(slot->call_with_params_from(address, empty_params().get()), 0);
    EXPECT_EQ(slot->call_with_params_from(nullptr, empty_params().get()), 0);
    EXPECT_EQ(slot->call_with_params_from(&other, make_params<bool>(true).get()), E_FAIL);
    EXPECT_EQ(CountLogged(L"Slot object does not exist"), 1u);
}

} // namespace
