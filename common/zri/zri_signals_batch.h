#pragma once
// Raising signals.
//
//     zri::signals::emit_signal<int>(this, L"int_value_changed", value); // the slots have run when it returns
//     zri::signals::post_signal(this, L"show_settings_page");            // they run later, on the UI thread
//
// A signal runs the slots connected to it, and the sender's own slot of the same name. Any thread may raise a signal,
// but the slots run on the UI thread, and a sending thread blocks until they finish. To avoid a deadlock, never send
// while holding a lock that a slot may need; post instead. After the application has quit, signals from other threads
// are dropped.
//
// How a signal is delivered: its batch selects the thread, is passed there as a window message (zri_signals_utils.h),
// follows the sender's connections (zri_signals_graph.h) and calls the slots (zri_signals_batch_utils.h). To write
// slots, see zri_signals_slots.h; to add signals to a class, see zri_signals_impl.h.
//
// Results: S_OK when the slots ran (or the signal was queued), S_FALSE when nothing could run, else the first non-zero
// slot result. For slots that throw, see zri_signals_slots.h.

#include "common/zri/zri_signals_graph.h"
#include "common/zri/zri_signals_params.h"
#include "platform/windowtypes.h"

#include <memory>
#include <string>
#include <utility>

class SignalBatchBase;

namespace zri::signals {
using SignalBatchPtr = std::unique_ptr<SignalBatchBase>;
}

// A unit of work that selects the thread it runs on: a signal or an asynchronous call. A batch is not thread-safe;
// another thread receives a clone.
class SignalBatchBase {
public:
    virtual ~SignalBatchBase() = default;
    SignalBatchBase& operator=(const SignalBatchBase&) = delete;

    LONG send();
    LONG post();
    LONG post_with_time_out(LONG milliseconds);
    LONG call(); // runs immediately on this thread, ignoring the options

    HWND target_window() const { return m_targetWindow; }
    void set_target_window(HWND window) { m_targetWindow = window; }
    bool is_posted() const { return m_posted; }
    // The message window that receives the batch delays it by this many milliseconds.
    void set_time_out(LONG milliseconds) { m_timeOut = milliseconds; }
    LONG take_time_out() { return std::exchange(m_timeOut, 0); }

    virtual const std::wstring& name() const = 0; // for the log
    virtual void* sender() const { return nullptr; }
    // Called by the window that receives the batch. Its object becomes the sender if the batch has none.
    virtual void set_receiver([[maybe_unused]] void* object) {}

protected:
    explicit SignalBatchBase(HWND targetWindow = nullptr) : m_targetWindow(targetWindow) {}
    SignalBatchBase(const SignalBatchBase&) = default;

    virtual LONG run() = 0;
    virtual zri::signals::SignalBatchPtr clone() const = 0;

private:
    LONG deliver();
    void Trace(const wchar_t* step) const;

    HWND m_targetWindow;
    LONG m_timeOut = 0;
    bool m_posted = false;
};

// One signal of one sender.
class SignalBatch final : public SignalBatchBase {
public:
    SignalBatch(void* sender, std::wstring name) : m_name(std::move(name)), m_sender(sender) {}
    // The sender is the object of the receiving window.
    SignalBatch(HWND window, std::wstring name) : SignalBatchBase(window), m_name(std::move(name)) {}

    // Adds an argument set. A slot is called with the set that matches its parameter types. Slots without parameters
    // are always called.
    template <class... Args>
    SignalBatch& add_param(const Args&... arguments)
    {
        if constexpr (sizeof...(Args) > 0)
            m_argumentSets.push_back(make_params<Args...>(arguments...));
        return *this;
    }
    void add_param_set(SignalParamsPtr params); // replaces a set with the same types

    // Connects the sender's signal to a slot or another signal, until either object is destroyed. The batch's arguments
    // are stored with the signal and replace the arguments passed when it is raised.
    void set_target(void* object, const std::wstring& slotName);
    void set_signal_options(bool post, bool send, LONG timeOut); // of the sender's signal; connect it first
    void set_target_options(bool post, bool send, LONG timeOut); // of the target given to set_target

    bool signal_exists() const; // true if it is connected or has options
    bool has_connected_slot() const;

    const std::wstring& name() const override { return m_name; }
    void* sender() const override { return m_sender; }
    void set_receiver(void* object) override;

protected:
    LONG run() override;
    zri::signals::SignalBatchPtr clone() const override;

private:
    void resolve_call_graph();

    std::wstring m_name;
    void* m_sender = nullptr;
    SignalParamsList m_argumentSets{empty_params()};
    void* m_targetObject = nullptr;
    std::wstring m_targetSlotName;
    // The call graph and the newest object at the time the signal was raised. Newer objects are skipped, because one
    // may reuse the address of a destroyed object.
    std::shared_ptr<const CallGraph> m_callGraph;
    uint64_t m_newestObject = 0;
};

namespace zri::signals {

// Returns the delivery options of a connected signal. The caller then chooses between send and post.
SignalOptions get_signal_options(void* object, const std::wstring& signalName);

template <class... Args>
LONG emit_signal(void* sender, const std::wstring& name, const Args&... arguments)
{
    return SignalBatch(sender, name).add_param<Args...>(arguments...).send();
}

template <class... Args>
LONG post_signal(void* sender, const std::wstring& name, const Args&... arguments)
{
    return SignalBatch(sender, name).add_param<Args...>(arguments...).post();
}

// As if the window's object had raised the signal.
template <class... Args>
LONG raise_at_window(HWND window, const std::wstring& name, const Args&... arguments)
{
    return SignalBatch(window, name).add_param<Args...>(arguments...).send();
}

} // namespace zri::signals

namespace ZRILibrary {

// A connection without arguments.
void connect_signal(void* source, const std::wstring& signalName, void* target, const std::wstring& slotName);

} // namespace ZRILibrary
