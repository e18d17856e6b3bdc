#pragma once
// Nested message loops: code waits for the user while its thread goes on serving all windows. A loop runs on the thread
// that created it; its slots may be called from any thread. WM_QUIT ends the loop and the loops around it.

#include "common/zri/app/dialog_result.h"
#include "common/zri/zri_signals_impl.h"

#include <atomic>

namespace zri {

// Slot: "stop".
class LocalMessageLoop {
public:
    static constexpr UINT NoRange = UINT(-1);

    LocalMessageLoop();
    virtual ~LocalMessageLoop() = default;

    // Runs until `stop` is called; an earlier call is forgotten. With a range, it also runs until no message of that
    // range waits. Returns the wParam of the last message.
    int run(UINT firstMessage = NoRange, UINT lastMessage = NoRange);
    void stop();

protected:
    // Checked after every message. Returning true ends the loop as `stop` does.
    virtual bool is_abandoned() const { return false; }

private:
    std::atomic<bool> m_stopped = false;
    const DWORD m_ownerThread;
    SignalObject m_signalObject{this, L"LocalMessageLoop"};
};

namespace dialogs {

using ZRILibrary::DialogResult;

// Slots: "accept", "reject", "cancel".
class DialogMessageLoop : public LocalMessageLoop {
public:
    void accept() { finish(DialogResult::Accepted); }
    void reject() { finish(DialogResult::Rejected); }
    void cancel() { finish(DialogResult::Cancelled); }

    DialogResult result() const { return m_result; } // the latest answer; `run` does not reset it

private:
    void finish(DialogResult result);

    std::atomic<DialogResult> m_result = DialogResult::None;
    SignalObject m_signalObject{this, L"DialogMessageLoop"};
};

} // namespace dialogs
} // namespace zri
