#pragma once
// What the wizard's pages share: a copy of the download's parameters, and the texts that depend on them.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"
#include "ui/common/controlbase.h"

class WizardPage : public ControlBase {
public:
    using ControlBase::LoadData;
    void LoadData(const DownloadParams& params);

protected:
    explicit WizardPage(const std::wstring& className); // for the log

    // Texts that depend on the kind of package are pairs of items, "<name>_premises" and "<name>_virtual".
    std::wstring GetNameForMode(const std::wstring& name) const;
    void ShowTextForMode(const std::wstring& name);
    // Shows the hint of that name for the mode, and points the link below it to the maker's download page.
    void PrepareSiteLink(const std::wstring& name);

    // The main window keeps track of the keyboard focus, also for the items of its pages.
    void FocusItem(const std::wstring& path);
    void ClearFocus();

    DownloadParams m_params;

private:
    const std::wstring m_className;
};
