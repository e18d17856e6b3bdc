#pragma once
// The wizard's window. It owns the three pages and the download, and decides what their buttons do.
//
//     auto window = std::make_shared<CDownloadManagerWnd>();
//     window->Open();
//     return host.Run();
//
// It changes the page by posting "show_select_mode_page", "show_settings_page" or "show_progress_page"; the connections
// in "main.xml" do the rest. What becomes of an unfinished download is decided in threads/downloadthread.h.

#include "common/zri/windows/root_window.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"
#include "tools/appliancedownloader/downloaderui/wizardentry.h"

class CProgressPage;
class CSelectModePage;
class CSettingsPage;

class CDownloadManagerWnd final : public ZRILibrary::ZriRootWindowBaseImpl {
public:
    static constexpr WindowClass Class{InstanceName, FrameStyle};

    CDownloadManagerWnd();

    // Creates the window, loads it and shows it. Throws HRX.
    void Open(const std::wstring& layoutPath = {});
    // Without a path, resumes an interrupted download, if any. Otherwise shows that layout in place of the wizard.
    bool Init(const std::wstring& layoutPath) override;

    ZRILibrary::ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;
    BOOL PreTranslateMessage(MSG* message) override;
    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    static const ClassSlots<CDownloadManagerWnd> Slots;

    void load_data();
    void on_set_mode_premises();
    void on_set_mode_virtual();
    void on_settings_ready();
    void on_start_download();
    void on_update_progress();
    void on_pause();
    void on_stop();
    void on_retry();
    void back_to_settings_page();
    void on_open_folder();
    void cmd_close_clicked();
    void cmd_minimize_clicked();

    void OnCreate();
    void OnLButtonDown(POINT point);
    void OnClose();
    void OnDestroy();

    bool IsContinueDownloading();
    void ChooseMode(DownloadMode mode);
    void ShowProgressPage();
    void GiveUpDownload(const wchar_t* operation);
    void EndDownload(DownloadEnd end, const wchar_t* operation);
    void OnDownloadEnded(const HRES& result);
    bool IsStrayClick(const MSG& message) const;
    ZRILibrary::DialogResult ShowBox(const std::wstring& text, int kind);
    void Post(const wchar_t* signal);

    const std::shared_ptr<CSelectModePage> m_selectModePage;
    const std::shared_ptr<CSettingsPage> m_settingsPage;
    const std::shared_ptr<CProgressPage> m_progressPage;
    DownloadParams m_params;
    DownloadThread m_download;
    bool m_isClosing = false;
    SignalObject m_signalObject{this, L"CDownloadManagerWnd"};
};
