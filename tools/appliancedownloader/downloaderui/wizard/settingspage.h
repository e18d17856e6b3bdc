#pragma once
// The second page ("SettingsPage.xml"): fetches the package list, then lets the user choose a package and a folder.

#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/preloadthread.h"
#include "tools/appliancedownloader/downloaderui/wizard/wizardpage.h"

class CSettingsPage final : public WizardPage, private ZRILibrary::IEditSink {
public:
    CSettingsPage();
    ~CSettingsPage() override;

    void SetMode(DownloadMode mode); // the user's other choices stay
    // Copies the user's choices into `params`. Returns false, and leaves `params` alone, when one is missing.
    bool SaveData(DownloadParams& params);
    using ControlBase::SaveData;
    void WaitStopping();

    ZRILibrary::ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

    // Slots
    void on_settings_page_show();
    void on_start_preload();
    void on_preload_finished();
    void on_browse_folder();

private:
    void EditEnter(const wchar_t*) override {}
    void EditEscape() override {}
    void EditKillFocus(const wchar_t*) override { ReadFolder(); }

    bool CheckData();
    bool ReadPackage(); // returns false when none is chosen
    void ShowPleaseWaitAnimate(bool show);
    void ShowErrorPanel(bool show, const std::wstring& message);
    void LoadPackages(const std::vector<PackageChoice>& packages);
    void FillPackageList(const std::vector<PackageChoice>& packages);
    void ReadFolder();
    void SetFolderCtrlText();

    std::shared_ptr<ZRILibrary::CSimpleEditCtrl> m_folderEdit;
    PreloadThread m_preload;
    SignalObject m_signalObject{this, L"CSettingsPage"};
};
