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
#include "platform/text.h"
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

// A closed window disappears while a slow disk is written. Not at once: when it is shown again within milliseconds, for
// a message, it may get no keyboard.
constexpr UINT_PTR HideTimer = 1;
constexpr UINT HideDelay = 250; // milliseconds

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
    try {
        const std::optional<DownloadParams> paused = FindPausedDownload();
        if (!paused)
            return false;
        m_params = *paused;
    } catch (...) {
        LogCurrentException(L"CDownloadManagerWnd::IsContinueDownloading");
        const std::wstring reason = CurrentExceptionText().Format(ErrorTextDescriptionOnly);
        const std::wstring text = FormatText(LoadStringResource(StringId::CannotFindDownload).c_str(), reason.c_str());
        ZRILibrary::message_box_of_kind(text, MessageBoxError, true); // appears when the window is shown
        return false;
    }
    m_download.Choose(m_params, true);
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
    m_settingsPage->SetMode(mode);
    Post(L"show_settings_page");
}

void CDownloadManagerWnd::on_settings_ready()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::on_settings_ready");
    if (!m_settingsPage->SaveData(m_params))
        return;
    m_download.Choose(m_params);
    ShowProgressPage();
}

void CDownloadManagerWnd::ShowProgressPage()
{
    m_progressPage->LoadData(m_params);
    m_progressPage->UpdateData(DownloadStatus()); // the page must not appear with the figures of an earlier download
    Post(L"show_progress_page");
}

// --- The download

void CDownloadManagerWnd::on_start_download()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_start_download");
    m_download.Start();
}

void CDownloadManagerWnd::on_update_progress()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::on_update_progress");
    if (const std::optional<HRES> result = m_download.TakeEndResult())
        OnDownloadEnded(*result);
    // Not IsWindowVisible: the page must also follow a download that ends while the main window is not shown.
    else if (const ItemPtr page = m_progressPage->get_host_item(); is_initialized() && page && page->is_visible())
        m_progressPage->UpdateData(m_download.GetStatus());
}

void CDownloadManagerWnd::on_pause()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_pause");
    LOG(DBG, L"Pausing...");
    m_progressPage->DisableButtoms(true);
    m_download.Pause();
}

void CDownloadManagerWnd::on_retry()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_retry");
    m_progressPage->ResetControls();
    on_start_download();
}

void CDownloadManagerWnd::on_stop()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_stop");
    GiveUpDownload(L"CDownloadManagerWnd::on_stop");
}

void CDownloadManagerWnd::back_to_settings_page()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::back_to_settings_page");
    GiveUpDownload(L"CDownloadManagerWnd::back_to_settings_page");
}

void CDownloadManagerWnd::GiveUpDownload(const wchar_t* operation)
{
    DownloadEnd end = m_download.GetEndOnStop();
    if (end == DownloadEnd::Ask &&
        ShowBox(LoadStringResource(StringId::StopQuestion), MessageBoxYesNo) == DialogResult::Accepted)
        end = DownloadEnd::Remove;
    if (end == DownloadEnd::Remove)
        EndDownload(end, operation);
}

void CDownloadManagerWnd::EndDownload(DownloadEnd end, const wchar_t* operation)
{
    LOG(DBG, L"Stopping...");
    m_progressPage->DisableButtoms(true);
    m_download.End(end, operation);
}

void CDownloadManagerWnd::OnDownloadEnded(const HRES& result)
{
    const DownloadState state = m_download.GetStatus().State;
    const bool isClosing = m_isClosing; // showing the window ends it
    if (result.Failed()) {
        ShowWindow(get_hwnd(), SW_SHOW); // closing may have hidden it
        std::wstring text = FormatEngineErrorText(result);
        if (state == DownloadState::Paused)
            text = FormatText(LoadStringResource(StringId::CannotResumeLater).c_str(), text.c_str());
        ShowBox(text, MessageBoxError);
    }
    if (isClosing)
        DestroyWindow(get_hwnd());
    else // the download may have completed while the question was open
        Post(state == DownloadState::Idle ? L"show_settings_page" : L"on_update_progress");
}

void CDownloadManagerWnd::on_open_folder()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::on_open_folder");
    link_shell_exec(m_download.GetImagePath(), L"explore");
}

// Waits for the user. The download goes on meanwhile.
DialogResult CDownloadManagerWnd::ShowBox(const std::wstring& text, int kind)
{
    PresentWindow(get_hwnd()); // a task bar can close a window that is minimised or covered
    return message_box_of_kind(text, kind, {}, true);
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
    if (message == WM_SHOWWINDOW && wParam)
        m_isClosing = false; // a new start shows the window again when closing takes long
    if (message == WM_TIMER && wParam == HideTimer) {
        KillTimer(get_hwnd(), HideTimer);
        if (m_download.IsBusy())
            ShowWindow(get_hwnd(), SW_HIDE);
    }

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

// An unfinished download is kept or removed first. OnDownloadEnded then destroys the window.
void CDownloadManagerWnd::OnClose()
{
    TraceScope trace(INFO, L"CDownloadManagerWnd::OnClose");
    DownloadEnd end = m_download.GetEndOnClose();
    if (end == DownloadEnd::Ask) {
        const DialogResult resumeLater = ShowBox(LoadStringResource(StringId::CloseQuestion), MessageBoxYesNo);
        if (resumeLater == DialogResult::Cancelled)
            return;
        end = resumeLater == DialogResult::Rejected ? DownloadEnd::Remove : DownloadEnd::Keep;
    }
    if (end == DownloadEnd::None && !m_download.IsBusy()) {
        SetMsgHandled(FALSE); // the default procedure destroys the window
        return;
    }
    m_isClosing = true;
    if (end != DownloadEnd::None)
        EndDownload(end, L"CDownloadManagerWnd::OnClose");
    SetTimer(get_hwnd(), HideTimer, HideDelay, nullptr);
}

// The window is hidden by now, so the user does not see it wait for the disk.
void CDownloadManagerWnd::OnDestroy()
{
    TraceScope trace(DBG, L"CDownloadManagerWnd::OnDestroy");
    m_download.Pause();
    for (MSG message; m_download.IsBusy(); Sleep(10))
        PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); // answers the desktop, which may want to end the session
    m_download.PauseAndWait();
    m_settingsPage->WaitStopping();
    PostQuitMessage(1);
}
