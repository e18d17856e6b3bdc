#pragma once
// The first page ("SelectModePage.xml"). Its two panels call the main window's slots.

#include "tools/appliancedownloader/downloaderui/wizard/wizardpage.h"

class CSelectModePage final : public WizardPage {
public:
    CSelectModePage() : WizardPage(L"CSelectModePage") {}

    void on_select_mode_page_show(); // slot

private:
    SignalObject m_signalObject{this, L"CSelectModePage"};
};
