#include "tools/appliancedownloader/downloaderui/downloadmaster/enginestate.h"

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/imageclaim.h"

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

EngineState::EngineState() : progress([this] { FlushImage(); })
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

void EngineState::ClaimImage()
{
    std::lock_guard lock(m_claimMutex); // no worker goes on before the record is saved
    const Package package = progress.GetPackage();
    if (!image.HasChanged() || package.GetImageRecord().changed)
        return;
    ImageClaim(package, image.GetPath()).Take();
    progress.TrySave();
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
