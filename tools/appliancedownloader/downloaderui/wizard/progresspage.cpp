#include "tools/appliancedownloader/downloaderui/wizard/progresspage.h"

#include "common/errorhandling/log.h"
#include "common/helpers/strings.h"
#include "common/zri/zritem.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"

#include <algorithm>

using namespace ZRILibrary;

namespace {

const ClassSlots<CProgressPage> slots{
    L"CProgressPage",
    make_slot<&CProgressPage::on_btn_resume>(L"on_btn_resume"),
    make_slot<&CProgressPage::on_progress_page_show>(L"on_progress_page_show"),
};

constexpr const wchar_t* Buttons[] = {L"btn_pause", L"btn_resume", L"btn_stop", L"btn_back", L"btn_retry", L"btn_open"};
constexpr wchar_t HintPanel[] = L"processing_link_download_from_site_panel";
constexpr uint64_t Megabyte = 1 << 20;
constexpr size_t LongestError = 1000; // more than the page shows; a pasted path of a megabyte takes seconds to measure
constexpr int Full = 100;             // percent
constexpr COLORREF TextOnBar = RGB(255, 255, 255);
constexpr COLORREF TextOnTrack = RGB(0, 0, 0);

template <class... Values>
std::wstring FormatResource(UINT id, Values... values)
{
    return FormatText(LoadStringResource(id).c_str(), values...);
}

std::wstring DescribeProgress(const DownloadStatus& status)
{
    const uint64_t downloaded = status.DownloadedSize / Megabyte;
    const uint64_t total = status.TotalSize / Megabyte;
    switch (status.State) {
    case DownloadState::Downloading:
        return status.TotalSize > 0 ? FormatResource(StringId::DownloadingSizes, downloaded, total)
                                    : LoadStringResource(StringId::Downloading);
    case DownloadState::Verifying:
        return LoadStringResource(StringId::Checking);
    case DownloadState::Completed:
        return FormatResource(StringId::DownloadedSize, total);
    case DownloadState::Paused:
        return FormatResource(StringId::PausedSizes, downloaded, total);
    default:
        return LoadStringResource(StringId::Preparing);
    }
}

LONG GetBarWidth(LONG trackWidth, int percent)
{
    return percent == Full ? unset_size : std::max<LONG>(1, (trackWidth * percent + Full - 1) / Full);
}

} // namespace

void CProgressPage::on_progress_page_show()
{
    TraceScope trace(DBG, L"CProgressPage::on_progress_page_show");
    ShowTextForMode(L"tool_title");
    PrepareSiteLink(L"on_error_link_download_from_site");
    PrepareSiteLink(L"processing_link_download_from_site");
    ResetControls();
    set_focus();
}

void CProgressPage::on_btn_resume()
{
    TraceScope trace(DBG, L"CProgressPage::on_btn_resume");
    ResetControls();
}

void CProgressPage::ResetControls()
{
    TraceScope trace(DBG, L"CProgressPage::ResetControls");
    set_item_visible_by_path(L"error_panel", false);
    set_item_visible_by_path(HintPanel, true);
    ShowButtons({L"btn_pause", L"btn_stop"});
    ClearFocus();
    update_layout(true);
    Repaint();
}

void CProgressPage::DisableButtoms(bool disable)
{
    TraceScope trace(DBG, L"CProgressPage::DisableButtoms");
    LOG(DBG, L"disable: " << int(disable));
    for (const wchar_t* button : Buttons)
        set_item_state_by_path(button, ZRItemState::disable, disable);
    Repaint();
}

void CProgressPage::UpdateData(const DownloadStatus& status)
{
    TraceScope trace(DBG, L"CProgressPage::UpdateData");
    if (status.Failed)
        ShowFailure(status);
    else if (status.State != DownloadState::Ending)
        ShowProgress(status);
    update_layout(true);
    Repaint();
}

// The progress text and the bar keep what they showed.
void CProgressPage::ShowFailure(const DownloadStatus& status)
{
    set_item_text_at(L"error_description", status.ErrorMessage.substr(0, LongestError));
    set_item_visible_by_path(L"error_resolution", status.CanRetry && status.NetworkFailed); // "Check your network ..."
    set_item_visible_by_path(L"error_panel", true);
    set_item_visible_by_path(HintPanel, false);
    ShowButtons({L"btn_back"});
    set_item_visible_by_path(L"btn_retry", status.CanRetry);
    ClearFocus();
}

void CProgressPage::ShowProgress(const DownloadStatus& status)
{
    set_item_text_at(L"progress_description", DescribeProgress(status));
    if (status.State == DownloadState::Completed) {
        const bool appliance = m_params.Mode == DownloadMode::Appliance;
        set_item_text_at(GetNameForMode(L"tool_title"),
                         LoadStringResource(appliance ? StringId::ApplianceDownloaded : StringId::SetupDownloaded));
        set_item_visible_by_path(HintPanel, false);
        ShowButtons({L"btn_open"});
    } else if (status.State == DownloadState::Paused) {
        ShowButtons({L"btn_resume"});
        ClearFocus();
    }
    UpdatePercents(status.GetPercent());
}

void CProgressPage::ShowButtons(std::initializer_list<std::wstring_view> names)
{
    for (const wchar_t* button : Buttons) {
        set_item_visible_by_path(button, std::ranges::find(names, button) != names.end());
        set_item_state_by_path(button, ZRItemState::disable, false);
    }
}

void CProgressPage::UpdatePercents(uint8_t percent)
{
    TraceScope trace(DBG, L"Updating percents: " + std::to_wstring(percent));
    const ItemPtr text = find_item_by_path(L"percent");
    const ItemPtr track = find_item_by_path(L"progress_bkg");
    const ItemPtr bar = find_item_by_path(L"progress_bar");
    set_item_text(text, FormatResource(StringId::Percent, int(percent)));
    if (!text || !track || !bar)
        return;
    bar->set_layout_width(GetBarWidth(track->get_width(), percent), false);
    update_layout(true);
    // White cannot be read on the pale track.
    text->set_color(bar->rect().right >= text->rect().right ? TextOnBar : TextOnTrack);
}

void CProgressPage::Repaint()
{
    invalidate();
    update_window();
}
