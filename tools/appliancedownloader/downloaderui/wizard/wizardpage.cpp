#include "tools/appliancedownloader/downloaderui/wizard/wizardpage.h"

#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/log.h"
#include "common/helpers/strings.h"
#include "common/zri/zritem.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"

using namespace ZRILibrary;

namespace {

constexpr wchar_t PremisesSuffix[] = L"_premises";
constexpr wchar_t VirtualSuffix[] = L"_virtual";

std::wstring GetDownloadFromSiteURL()
{
    return GetGlobalSetting(L"WebConfig", L"DownloadInstallationPackageFromSiteURL",
                            LoadStringResource(StringId::DefaultDownloadPageURL));
}

} // namespace

WizardPage::WizardPage(const std::wstring& className) : m_className(className)
{
    TraceScope trace(DBG, className + L"::" + className);
}

void WizardPage::LoadData(const DownloadParams& params)
{
    TraceScope trace(DBG, m_className + L"::LoadData");
    m_params = params;
}

std::wstring WizardPage::GetNameForMode(const std::wstring& name) const
{
    return name + (m_params.Mode == DownloadMode::Appliance ? VirtualSuffix : PremisesSuffix);
}

void WizardPage::ShowTextForMode(const std::wstring& name)
{
    for (const std::wstring& item : {name + PremisesSuffix, name + VirtualSuffix})
        set_item_visible_by_path(item, item == GetNameForMode(name));
}

void WizardPage::PrepareSiteLink(const std::wstring& name)
{
    ShowTextForMode(name);
    if (const ItemPtr link = find_item_by_path(name + L"/URL"))
        link->customdata = GetDownloadFromSiteURL();
}

void WizardPage::FocusItem(const std::wstring& path)
{
    if (ZriControlBase* const window = from_window(get_parent()))
        window->change_kbd_focus(find_item_by_path(path));
}

void WizardPage::ClearFocus()
{
    // The download may fail behind an open question, which must keep the keyboard.
    if (ZriControlBase* const window = from_window(get_parent()); window && !window->is_popup_visible())
        window->clear_focus(true);
}
