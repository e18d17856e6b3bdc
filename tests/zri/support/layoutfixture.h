#pragma once
// The fixture for tests that load a layout and use it as a person would (scene.h).
//
//     using Buttons = LayoutFixture;
//     TEST_F(Buttons, RaiseTheirClick)
//     {
//         Load(R"(<layout><ok class="shape" rect="10,10,80,30" color="#0C70B8" active="1"/></layout>)");
//         SignalSpy<> clicks(Item(L"ok").get(), L"onclick");
//         Click(L"ok");
//         EXPECT_EQ(clicks.count, 1);
//         EXPECT_EQ(See().At(20, 20), RGB(0x0C, 0x70, 0xB8));
//     }

#include "common/zri/zri_signals_batch.h"
#include "tests/foundation/loglines.h"
#include "tests/zri/support/scene.h"

#include <gtest/gtest.h>

class LayoutFixture : public testing::Test, public Scene {
protected:
    size_t CountLogged(std::wstring_view text) const { return m_log.Find(text).size(); }
    std::vector<std::wstring> LoggedErrors() const { return m_log.Find(L"| ERR "); }

private:
    const LogLines m_log;
};

// Records a signal of an item or a control, and its argument if it has one of the type Value.
template <class... Value>
class SignalSpy {
public:
    SignalSpy(void* sender, const std::wstring& signal)
    {
        m_signalObject.add_slot(make_slot<&SignalSpy::Record>(L"record").template for_class<SignalSpy>());
        ZRILibrary::connect_signal(sender, signal, this, L"record");
    }

    int count = 0;
    std::vector<std::tuple_element_t<0, std::tuple<Value..., bool>>> values;

private:
    void Record(const Value&... value)
    {
        ++count;
        (values.push_back(value), ...);
    }

    SignalObject m_signalObject{this, L"SignalSpy"};
};

// Runs a function whenever a signal is raised.
class Reaction {
public:
    Reaction(void* sender, const std::wstring& signal, std::function<void()> action) : m_action(std::move(action))
    {
        m_signalObject.add_slot(make_slot<&Reaction::React>(L"react").for_class<Reaction>());
        ZRILibrary::connect_signal(sender, signal, this, L"react");
    }

private:
    void React() { m_action(); }

    std::function<void()> m_action;
    SignalObject m_signalObject{this, L"Reaction"};
};
