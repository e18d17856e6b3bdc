#include "tools/appliancedownloader/downloaderui/wizard/threads/preloadthread.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/errorline.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"

namespace {

PreloadResult Failure(const std::wstring& text)
{
    TraceScope trace(DBG, L"Posting error: " + text);
    return {{}, text};
}

// The id of the text serves as the error's number.
PreloadResult InternalError(UINT textId, const std::wstring& reason)
{
    LOG(ERR, L"CSettingsPage::LoadPackages failed: " << reason);
    return {{}, FormatErrorLine(MakeResult(textId), LoadStringResource(textId))};
}

} // namespace

void PreloadThread::Start(DownloadMode mode)
{
    Stop();
    m_stop = false;
    m_thread = std::thread(&PreloadThread::ProcessPreload, this, mode);
}

void PreloadThread::Stop()
{
    m_stop = true;
    if (m_thread.joinable())
        m_thread.join();
    m_finished = false;
}

std::optional<PreloadResult> PreloadThread::TakeResult()
{
    if (!m_finished)
        return std::nullopt;
    Stop();
    return std::move(m_result);
}

void PreloadThread::ProcessPreload(DownloadMode mode)
{
    TraceScope trace(DBG, L"CSettingsPage::ProcessPreload");
    try {
        m_result = FindPackages(mode);
    } catch (...) {
        LogCurrentException(L"CSettingsPage::ProcessPreload");
        m_result = Failure(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
    }
    m_finished = true;
    m_onFinished();
}

PreloadResult PreloadThread::FindPackages(DownloadMode mode)
{
    if (!m_list.Load(m_stop)) {
        TraceScope trace(DBG, L"Posting failed");
        return Failure(m_list.GetErrorMessage());
    }
    if (m_list.GetLists().empty())
        return InternalError(StringId::PackageListMissing, L"Package list not found");

    PreloadResult result;
    for (const OfferedPackage& package : m_list.GetLists().front()) {
        if (package.GetMode() == mode)
            result.packages.push_back(
                {package.GetGuidText(), package.GetDisplayName(), package.HasLocation() ? package.GetLocation() : L""});
    }
    if (result.packages.empty())
        return InternalError(StringId::PackageTypeMissing, L"Package type not found: " + GetPackageNodeType(mode));
    return result;
}
