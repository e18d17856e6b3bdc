#include "tools/appliancedownloader/downloaderui/downloadmaster/enginestate.h"

#include "common/errorhandling/errorhandling.h"

void WakeUp::Signal()
{
    {
        std::lock_guard lock(m_mutex);
        m_signalled = true;
    }
    m_changed.notify_all();
}

void WakeUp::Wait(std::chrono::milliseconds longest)
{
    std::unique_lock lock(m_mutex);
    m_changed.wait_for(lock, longest, [this] { return m_signalled; });
    m_signalled = false;
}

EngineState::EngineState() : image([this] { MarkImage(); }), progress([this] { FlushImage(); })
{
}

void EngineState::SetError(HRESULT code, const std::wstring& text)
{
    error.Set(code, text);
    wakeUp.Signal();
}

void EngineState::SetError(const HRES& failure)
{
    SetError(failure.GetCode(), FormatErrorText(failure, ErrorTextDescriptionOnly));
}

// The mark must be on the disk before the change, so that it survives a crash.
void EngineState::MarkImage()
{
    Package package = progress.GetPackage();
    if (package.IsImageChanged())
        return;
    package.SetImageChanged(true);
    try {
        progress.Save();
    } catch (...) {
        package.SetImageChanged(false); // the image stays as it is
        throw;
    }
}

void EngineState::FlushImage()
{
    try {
        image.Flush();
    } catch (const HRX& failure) {
        SetError(failure);
        throw;
    }
}
