#include "common/zri/controls/movie.h"

#include "common/zri/items/item_list.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/window.h"

namespace ZRILibrary {

using zri::signals::emit_signal;

namespace {

constexpr int first_frame_delay = 20;
constexpr int end_of_movie = -3; // as a frame's delay

const ClassSlots<CMovie> slots{
    L"CMovie",
    make_slot<&CMovie::Start>(L"Start"),
    make_slot<&CMovie::Stop>(L"Stop"),
    make_slot<&CMovie::StartStop>(L"StartStop"),
    make_slot<&CMovie::Pause>(L"Pause"),
    make_slot<&CMovie::Continue>(L"Continue"),
    make_slot<&CMovie::ToggleStartPause>(L"ToggleStartPause"),
    make_slot<&CMovie::Continue>(L"StartOrContinue"),
};

} // namespace

CMovie::~CMovie()
{
    if (m_running)
        KillTimer(hwnd(), m_timerId);
}

bool CMovie::on_init()
{
    if (is_initialized())
        return true;
    m_timerId = take_timer_id(); // before "init" is raised, which may be connected to Start
    ShowFrame(0);
    return ZriControl::on_init();
}

// A timer and its identifier belong to one window.
void CMovie::move_to_window(HWND window, const DelegatePtr& delegate)
{
    const bool wasRunning = KillFrameTimer();
    ZriControl::move_to_window(window, delegate);
    m_timerId = take_timer_id();
    if (wasRunning)
        SetFrameTimer(first_frame_delay);
}

BOOL CMovie::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD map)
{
    if (map)
        return FALSE;
    MessageMap handlers(*this, message, result);
    handlers.If(message == WM_TIMER && wParam == m_timerId, [&] { OnTimer(); });
    return handlers.Handled() || ZriControl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

void CMovie::Start()
{
    ShowFrame(0);
    if (SetFrameTimer(first_frame_delay))
        emit_signal(this, L"started");
}

void CMovie::Stop()
{
    KillFrameTimer();
    ShowFrame(0);
    emit_signal(this, L"stopped");
}

void CMovie::StartStop(bool start)
{
    if (start)
        Start();
    else
        Stop();
}

void CMovie::Pause()
{
    if (KillFrameTimer())
        emit_signal(this, L"paused");
}

void CMovie::Continue()
{
    if (m_frame >= get_items()->size())
        Start();
    else if (ArmFrameTimer())
        emit_signal(this, L"started");
}

void CMovie::ToggleStartPause()
{
    if (IsRunning())
        Pause();
    else
        Continue();
}

// Returns false when there is no such frame; the previous one then stays visible.
bool CMovie::ShowFrame(size_t index)
{
    m_frame = index;
    const ItemPtr frame = get_items()->at(index);
    if (frame)
        get_items()->for_each([&](const ItemPtr& item) { item->set_visible(item == frame); });
    invalidate();
    return frame != nullptr;
}

bool CMovie::SetFrameTimer(int milliseconds)
{
    m_running = SetTimer(get_hwnd(), m_timerId, UINT(milliseconds), nullptr) != 0;
    return m_running;
}

bool CMovie::KillFrameTimer()
{
    if (!m_running || !KillTimer(get_hwnd(), m_timerId))
        return false;
    m_running = false;
    return true;
}

// Returns whether the current frame has a delay, which now runs.
bool CMovie::ArmFrameTimer()
{
    const int delay = get_items()->at(m_frame)->framedelay;
    if (delay > 0)
        return SetFrameTimer(delay);
    if (delay != end_of_movie)
        Start();
    return false;
}

void CMovie::OnTimer()
{
    if (!KillFrameTimer())
        return;
    if (!ShowFrame(m_frame + 1)) {
        Start();
    } else if (!ArmFrameTimer()) {
        Stop();
        emit_signal(this, L"finished");
    }
}

} // namespace ZRILibrary
