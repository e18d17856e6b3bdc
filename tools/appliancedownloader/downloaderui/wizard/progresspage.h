#pragma once
// The third page ("ProgressPage.xml"): shows the status of the download. Its buttons call the main window's slots.

#include "tools/appliancedownloader/downloaderui/wizard/wizardpage.h"

class CProgressPage final : public WizardPage {
public:
    CProgressPage() : WizardPage(L"CProgressPage") {}

    void UpdateData(const DownloadStatus& status);
    void DisableButtoms(bool disable); // until the next change of the buttons
    void ResetControls();              // the buttons and panels of a running download

    // Slots
    void on_btn_resume();
    void on_progress_page_show();

private:
    void ShowFailure(const DownloadStatus& status);
    void ShowProgress(const DownloadStatus& status);
    void ShowButtons(std::initializer_list<std::wstring_view> names); // enabled, and hides the others
    void UpdatePercents(uint8_t percent);
    void Repaint();

    SignalObject m_signalObject{this, L"CProgressPage"};
};
