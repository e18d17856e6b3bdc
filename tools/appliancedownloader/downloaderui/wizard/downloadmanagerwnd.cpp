#include "tools/appliancedownloader/downloaderui/wizard/downloadmanagerwnd.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/app/message_boxes.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/clock.h"
#include "platform/doubleclick.h"
#include "platform/programicon.h"
#include "platform/shell.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"
#include "tools/appliancedownloader/downloaderui/wizard/progresspage.h"
#include "tools/appliancedownloader/downloaderui/wizard/selectmodepage.h"
#include "tools/appliancedownloader/downloaderui/wizard/settingspage.h"

using namespace ZRILibrary;

const ClassSlots<CDownloadManagerWnd> CDownloadManagerWnd::Slots{
    L"CDownloadManagerWnd",
    make_slot<&CDownloadManagerWnd::load_data>(L"load_data"),
    make_slot<&CDownloadManagerWnd::on_set_mode_premises>(L"on_set_mode_premises"),
    make_slot<&CDownloadManagerWnd::on_set_mode_virtual>(L"on_set_mode_virtual"),
    make_slot<&CDownloadManagerWnd::on_settings_ready>(L"on_settings_ready"),
    make_slot<&CDownloadManagerWnd::on_start_download>(L"on_start_download"),
    make_slot<&CDownloadManagerWnd::on_update_progress>(L"on_update_progress"),
    make_slot<&CDownloadManagerWnd::on_pause>(L"on_pause"),
    make_slot<&CDownloadManagerWnd::on_stop>(L"on_stop"),
    make_slot<&CDownloadManagerWnd::on_retry>(L"on_retry"),
    make_slot<&CDownloadManagerWnd::back_to_settings_page>(L"back_to_settings_page"),
    make_slot<&CDownloadManagerWnd::on_open_folder>(L"on_open_folder"),
    make_slot<&CDownloadManagerWnd::cmd_close_clicked>(L"cmd_close_clicked"),
    make_slot<&CDownloadManagerWnd::cmd_minimize_clicked>(L"cmd_minimize_clicked"),
};

namespace {

std::wstring FormatEngineErrorText(const HRES& error)
{
    constexpr uint32_t ServerUnreachable = 0x80040605;
    return error.GetCode() == MakeResult(ServerUnreachable) ? LoadStringResource(StringId::ComponentsUnavailable)
                                                            : FormatErrorText(error, ErrorTextDescriptionOnly);
}

bool HasActiveItemAt(ZriControlBase& control, POINT point)
{
    return std::ranges::any_of(control.hit_test_items(point.x, point.y, is_enabled_and_visible), &ZRItem::is_active);
}

} // namespace

// --- Starting

CDownloadManagerWnd::CDownloadManagerWnd()
    : ZriRootWindowBaseImpl(Class)
    , m_selectModePage(std::make_shared<CSelectModePage>())
    , m_settingsPage(std::make_shared<CSettingsPage>())
    , m_progressPage(std::make_shared<CProgressPage>())
    , m_download([this] { Post(L"on_update_progress"); })
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::CDownloadManagerWnd");
}

void CDownloadManagerWnd::Open(const std::wstring& layoutPath)
{
    if (!create_window())
        ThrowLastError();
    SetWindowTextW(get_hwnd(), LoadStringResource(StringId::WindowTitle).c_str());
    SetProgramIcon(FindResourceData(nullptr, L"PNG", L"OrvantisIcon.png"));
    if (!load_layout(L"main.xml") || !Init(layoutPath))
        ThrowHR(E_FAIL);
    show_centered();
}

bool CDownloadManagerWnd::Init(const std::wstring& layoutPath)
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::Init");
    if (!layoutPath.empty())
        return ZriRootWindowBaseImpl::Init(layoutPath);
    if (IsContinueDownloading())
        ShowProgressPage();
    return true;
}

bool CDownloadManagerWnd::IsContinueDownloading()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::IsContinueDownloading");
    const std::optional<DownloadParams> paused = FindPausedDownload();
    if (!paused)
        return false;
    m_params = *paused;
    m_settingsPage->LoadData(m_params); // Stop and Back lead there
    return true;
}

ControlPtr CDownloadManagerWnd::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::CreateControl");
    if (type == L"select_mode_page")
        return m_selectModePage;
    if (type == L"settings_page")
        return m_settingsPage;
    if (type == L"progress_page")
        return m_progressPage;
    return ZriRootWindowBaseImpl::create_child_control(type, node);
}

// --- From page to page

// Never sent: the download thread must not wait for the UI thread, which may be joining it.
void CDownloadManagerWnd::Post(const wchar_t* signal)
{
    zri::signals::post_signal(this, signal);
}

void CDownloadManagerWnd::load_data()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::load_data");
    Post(L"show_select_mode_page");
}

void CDownloadManagerWnd::on_set_mode_premises()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_set_mode_premises");
    ChooseMode(DownloadMode::Setup);
}

void CDownloadManagerWnd::on_set_mode_virtual()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_set_mode_virtual");
    ChooseMode(DownloadMode::Appliance);
}

void CDownloadManagerWnd::ChooseMode(DownloadMode mode)
{
    m_params.Mode = mode;
    m_settingsPage->LoadData(m_params);
    Post(L"show_settings_page");
}

void CDownloadManagerWnd::on_settings_ready()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::on_settings_ready");
    if (m_settingsPage->SaveData(m_params))
        ShowProgressPage();
}

void CDownloadManagerWnd::ShowProgressPage()
{
    m_progressPage->LoadData(m_params);
    m_progressPage->UpdateData(DownloadStatus()); // the page must not appear with the figures of an earlier download
    Post(L"show_progress_page");
}

void CDownloadManagerWnd::back_to_settings_page()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::back_to_settings_page");
    if (m_download.GetStatus().Failed || m_download.IsDiscarding())
        m_download.Discard(L"CDownloadManagerWnd::back_to_settings_page");
    else
        Post(L"show_settings_page");
}

// --- The download

void CDownloadManagerWnd::on_start_download()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_start_download");
    m_download.Start(m_params);
}

void CDownloadManagerWnd::on_update_progress()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::on_update_progress");
    if (m_download.IsDiscarding()) {
        if (const std::optional<HRES> result = m_download.TakeDiscardResult())
            OnDiscarded(*result);
        return;
    }
    // Not IsWindowVisible: the page must also follow a download that ends while the main window is not shown.
    const ItemPtr page = m_progressPage->get_host_item();
    if (is_initialized() && page && page->is_visible())
        m_progressPage->UpdateData(m_download.GetStatus());
}

void CDownloadManagerWnd::on_pause()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_pause");
    if (!m_download.IsInProgress())
        return;
    LOG(DBG, L"Pausing...");
    m_progressPage->DisableButtoms(true);
    m_download.Pause();
}

void CDownloadManagerWnd::on_stop()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_stop");
    if (!m_download.IsInProgress() || Ask(StringId::StopQuestion) != DialogResult::Accepted)
        return;
    LOG(DBG, L"Stopping...");
    m_progressPage->DisableButtoms(true);
    m_download.Discard(L"CDownloadManagerWnd::on_stop", true);
}

void CDownloadManagerWnd::OnDiscarded(const HRES& result)
{
    if (result.Failed())
        message_box_of_kind(FormatEngineErrorText(result), MessageBoxError, {}, true);
    // The download may have completed while the question was open.
    Post(m_download.GetStatus().State == DownloadState::Completed ? L"on_update_progress" : L"show_settings_page");
}

void CDownloadManagerWnd::on_retry()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_retry");
    if (m_download.IsDiscarding())
        return;
    const DownloadState state = m_download.GetStatus().State;
    if (!CanRetry(state)) {
        back_to_settings_page();
    } else if (state != DownloadState::Idle) {
        m_progressPage->ResetControls();
        on_start_download();
    }
}

void CDownloadManagerWnd::on_open_folder()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_open_folder");
    const std::wstring parameters = L"/select, \"" + m_download.GetImagePath() + L"\"";
    if (!ShellExecuteW(L"open", L"explorer.exe", parameters.c_str()))
        LogFailed(L"CDownloadManagerWnd::on_open_folder", HRES(GetLastError()));
}

// The download goes on while the box is open.
DialogResult CDownloadManagerWnd::Ask(UINT questionId)
{
    m_isAsking = true;
    PresentWindow(get_hwnd()); // a task bar can close a window that is minimised or covered
    const DialogResult answer = message_box_of_kind(LoadStringResource(questionId), MessageBoxYesNo, {}, true);
    m_isAsking = false;
    return answer;
}

// --- The window

void CDownloadManagerWnd::cmd_close_clicked()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::cmd_close_clicked");
    PostMessageW(get_hwnd(), WM_CLOSE, 0, 0);
}

void CDownloadManagerWnd::cmd_minimize_clicked()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::cmd_minimize_clicked");
    ShowWindow(get_hwnd(), SW_MINIMIZE);
}

BOOL CDownloadManagerWnd::PreTranslateMessage(MSG* message)
{
    return IsStrayClick(*message) || ZriRootWindowBaseImpl::PreTranslateMessage(message);
}

// A double click counts as one click. Its second half would hit what the first has put under the pointer: Resume in
// place of Pause, or a package on the next page.
bool CDownloadManagerWnd::IsStrayClick(const MSG& message) const
{
    if (message.message == WM_LBUTTONDOWN)
        return IsDoubleClickAcrossWindows();
    if (message.message != WM_LBUTTONDBLCLK)
        return false;
    ZriControlBase* const control = from_window(message.hwnd);
    const bool showsButtons = control == this || dynamic_cast<WizardPage*>(control);
    return showsButtons && HasActiveItemAt(*control, point_from_lparam(message.lParam));
}

BOOL CDownloadManagerWnd::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                               DWORD map)
{
    if (map)
        return FALSE;
    if (message == WM_CREATE)
        OnCreate();
    if (message == WM_SIZE)
        Post(L"on_update_progress");

    MessageMap handlers(*this, message, result);
    handlers.On(WM_LBUTTONDOWN, [&] { OnLButtonDown(point_from_lparam(lParam)); });
    handlers.On(WM_CLOSE, [&] { OnClose(); });
    handlers.On(WM_DESTROY, [&] { OnDestroy(); });
    return handlers.Handled() ||
           ZriRootWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

// The layout draws the frame and the caption's buttons.
void CDownloadManagerWnd::OnCreate()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::OnCreate");
    const DWORD style = DWORD(get_style()) & ~(WS_MINIMIZE | WS_MAXIMIZE | WS_CAPTION);
    SetWindowLongW(get_hwnd(), GWL_STYLE, LONG(style | WS_CLIPSIBLINGS | WS_CLIPCHILDREN));
}

// Without a caption, the window is moved by its background.
void CDownloadManagerWnd::OnLButtonDown(POINT point)
{
    if (HasActiveItemAt(*this, point)) {
        SetMsgHandled(FALSE);
        return;
    }
    SetFocus(get_hwnd());
    clear_focus(true);
    SendMessageW(get_hwnd(), WM_NCLBUTTONDOWN, HTCAPTION, 0);
}

void CDownloadManagerWnd::OnClose()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::OnClose");
    try {
        if (!ConfirmClose())
            return;
    } catch (const HRX& error) {
        LogFailed(L"CDownloadManagerWnd::OnClose", error);
    }
    SetMsgHandled(FALSE); // the default procedure destroys the window
}

// Removes a download that the user gives up. Returns false when the window is to stay.
bool CDownloadManagerWnd::ConfirmClose()
{
    if (m_isAsking)
        return false;
    if (m_download.IsInProgress() && !m_download.IsDiscarding()) {
        const DialogResult resumeLater = Ask(StringId::CloseQuestion);
        if (resumeLater == DialogResult::Rejected)
            m_download.Discard(L"CDownloadManagerWnd::OnClose");
        return resumeLater != DialogResult::Cancelled;
    }
    if (m_download.GetStatus().Failed)
        m_download.Discard(L"CDownloadManagerWnd::OnClose");
    return true;
}

// The window is hidden by now, so the user does not see it wait for the disk.
void CDownloadManagerWnd::OnDestroy()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::OnDestroy");
    m_download.Pause();
    for (MSG message; m_download.IsSaving(); Sleep(10))
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); // answers the desktop, which may want to end the session
    m_download.PauseAndWait();
    m_settingsPage->WaitStopping();
    PostQuitMessage(1);
}
