#include "common/zri/controlcore/dialog_loop.h"

#include "common/zri/app/zri_message_loop.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/process.h"

namespace zri {
namespace {

using dialogs::DialogMessageLoop;

const ClassSlots<LocalMessageLoop> loopSlots{L"LocalMessageLoop", make_slot<&LocalMessageLoop::stop>(L"stop")};

const ClassSlots<DialogMessageLoop> resultSlots{
    L"DialogMessageLoop",
    make_slot<&DialogMessageLoop::accept>(L"accept"),
    make_slot<&DialogMessageLoop::reject>(L"reject"),
    make_slot<&DialogMessageLoop::cancel>(L"cancel"),
};

bool is_message_waiting(UINT first, UINT last)
{
    if (first == LocalMessageLoop::NoRange || last == LocalMessageLoop::NoRange)
        return false;
    MSG message;
    return bool(PeekMessageW(&message, nullptr, first, last, PM_NOREMOVE));
}

} // namespace

LocalMessageLoop::LocalMessageLoop() : m_ownerThread(GetCurrentThreadId())
{
}

int LocalMessageLoop::run(UINT firstMessage, UINT lastMessage)
{
    m_stopped = false;
    const auto isFinished = [&](const MSG&) {
        return (m_stopped || is_abandoned()) && !is_message_waiting(firstMessage, lastMessage);
    };
    return ZRILibrary::run_message_loop(isFinished, [] { return false; });
}

void LocalMessageLoop::stop()
{
    // The owner thread may destroy the loop as soon as it sees the flag.
    const DWORD thread = m_ownerThread;
    m_stopped = true;
    PostThreadMessageW(thread, WM_ZRI_MESSAGE, 0, ZRM_WAKE);
}

void DialogMessageLoop::finish(DialogResult result)
{
    m_result = result;
    stop();
}

} // namespace zri
