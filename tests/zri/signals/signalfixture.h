#pragma once
// A fixture with the signal components, and objects that record the calls they receive.

#include "common/zri/signals/zri_message_windows.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_impl.h"
#include "common/zri/zri_signals_utils.h"
#include "general/componentslib/componentslib.h"
#include "platform/text.h"
#include "platform/window.h"
#include "tests/foundation/loglines.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <vector>

class Signals : public testing::Test {
protected:
    Signals() { StartComponents(); }
    ~Signals() override
    {
        zri::signals::clear_all_signals();
        ComponentsLibShutdown();
    }

    static void StartComponents()
    {
        HVNodePtr configuration = make_node(L"Include", L"ExternalSource");
        configuration.SetStringAttribute(L"File", L"ZRI.HVINC");
        HRX hr = ComponentsLibInitialize(configuration.Get(), SetAppRunning);
    }

    size_t CountLogged(std::wstring_view text) const { return m_log.Find(text).size(); }

private:
    const LogLines m_log;
};

class Receiver {
public:
    virtual ~Receiver() = default;

    void OnSignal() { calls.push_back(L"signal"); }
    virtual void OnInt(int32_t value) { calls.push_back(FormatText(L"int %d", value)); }
    void OnText(const std::wstring& text) { calls.push_back(L"text " + text); }
    void OnTexts(const std::wstring& one, const std::wstring& two) { calls.push_back(L"texts " + one + L" " + two); }
    LONG GetResult()
    {
        calls.push_back(L"get_result");
        return result;
    }
    void Fail() { ThrowHR(E_ACCESSDENIED); }
    void FailOtherwise() { throw std::runtime_error("no luck"); }
    LONG ShowError(const HRES& error)
    {
        calls.push_back(FormatText(L"error %08X", error.GetCode()));
        if (failsToShow)
            ThrowHR(E_FAIL);
        return 1;
    }

    std::vector<std::wstring> TakeCalls() { return std::exchange(calls, {}); }

    std::vector<std::wstring> calls;
    LONG result = 0;
    bool failsToShow = false;
    SignalObject signalObject{this, L"Receiver"};
};

inline const ClassSlots<Receiver> receiverSlots{
    L"Receiver",
    make_slot<&Receiver::OnSignal>(L"on_signal"),
    make_slot<&Receiver::OnInt>(L"on_signal"),
    make_slot<&Receiver::OnInt>(L"on_int"),
    make_slot<&Receiver::OnText>(L"on_text"),
    make_slot<&Receiver::OnTexts>(L"on_texts"),
    make_slot<&Receiver::GetResult>(L"get_result"),
    make_slot<&Receiver::Fail>(L"fail"),
    make_slot<&Receiver::FailOtherwise>(L"fail_otherwise"),
    make_slot<&Receiver::ShowError>(L"show_error_message_box"),
};

// The UI thread's message window, which runs the signals that arrive.
class MessageWindow {
public:
    explicit MessageWindow(void* object = nullptr) : m_object(object)
    {
        static const ATOM registered = [] {
            WNDCLASSEXW description;
            description.lpfnWndProc = Procedure;
            description.lpszClassName = L"SignalTestWindow";
            return RegisterClassExW(&description);
        }();
        EXPECT_TRUE(registered);
        handle = CreateWindowExW(0, L"SignalTestWindow", nullptr, 0, 0, 0, 0, 0, HWND_MESSAGE, nullptr, nullptr, this);
        SetWindowLongPtrW(handle, GWLP_USERDATA, LONG_PTR(this));
        ZRILibrary::set_ui_message_window(handle);
    }
    ~MessageWindow()
    {
        ZRILibrary::set_ui_message_window(nullptr);
        DestroyWindow(handle);
    }

    static void RunPending()
    {
        for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
            DispatchMessageW(&message);
    }

    HWND handle;

private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        if (message != WM_ZRI_SIGNAL)
            return DefWindowProcW(window, message, wParam, lParam);
        const auto* self = reinterpret_cast<MessageWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        return zri::signals::ProcessZriSignalBatchMessage(lParam, self->m_object);
    }

    void* m_object;
};
