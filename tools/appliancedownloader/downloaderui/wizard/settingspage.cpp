#include "tools/appliancedownloader/downloaderui/wizard/settingspage.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/files.h"
#include "platform/folderdialog.h"
#include "platform/shell.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/stringids.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webaddress.h"

#include <algorithm>

using namespace ZRILibrary;

namespace {

const ClassSlots<CSettingsPage> slots{
    L"CSettingsPage",
    make_slot<&CSettingsPage::on_browse_folder>(L"on_browse_folder"),
    make_slot<&CSettingsPage::on_preload_finished>(L"on_preload_finished"),
    make_slot<&CSettingsPage::on_start_preload>(L"on_start_preload"),
    make_slot<&CSettingsPage::on_settings_page_show>(L"on_settings_page_show"),
};

constexpr wchar_t PackageListItem[] = L"packages_radiobuttons";
constexpr wchar_t FolderEditItem[] = L"edit";
constexpr wchar_t FolderMarkerItem[] = L"central_place/folder_path/folder_valid";
constexpr LONG MaxListHeight = 150; // a longer list scrolls

std::wstring GetDefaultDownloadLocation()
{
    std::wstring folder;
    if (const HRESULT result = GetDownloadsFolder(folder); FAILED(result))
        LogFailed(L"GetDefaultDownloadLocation", HRES(result));
    return folder;
}

// No shell stands between the user and this page, so the page expands "~" itself.
std::wstring FolderFromInput(const std::wstring& text)
{
    if (text == L"~" || text.starts_with(L"~/"))
        return PathFromLocal(GetHomeFolder()) + PathFromDisplay(text.substr(1));
    return PathFromDisplay(text);
}

// A resumed download knows only the whole URL of its list.
bool IsAt(const PackageChoice& package, const std::wstring& listURL)
{
    return !package.location.empty() &&
           ResolveLocation(GetBaseURL(), package.location) == ResolveLocation(GetBaseURL(), listURL);
}

} // namespace

CSettingsPage::CSettingsPage()
    : WizardPage(L"CSettingsPage")
    , m_preload([this] { zri::signals::post_signal(this, L"on_preload_finished"); })
{
}

CSettingsPage::~CSettingsPage()
{
    TraceScope trace(DBG, L"CSettingsPage::~CSettingsPage");
    if (m_folderEdit)
        m_folderEdit->SetEditSink(nullptr); // the edit goes with the items, after this part of the object
}

ControlPtr CSettingsPage::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    if (!node || node.GetName() != FolderEditItem)
        return WizardPage::create_child_control(type, node);
    if (!m_folderEdit)
        m_folderEdit = std::make_shared<CSimpleEditCtrl>();
    m_folderEdit->SetEditSink(this);
    return m_folderEdit;
}

void CSettingsPage::on_settings_page_show()
{
    TraceScope trace(DBG, L"CSettingsPage::on_settings_page_show");
    ShowTextForMode(L"tool_title");
    ClearFocus();
    update_layout(true);
}

void CSettingsPage::SetMode(DownloadMode mode)
{
    ReadPackage();
    m_params.Mode = mode;
}

bool CSettingsPage::SaveData(DownloadParams& params)
{
    TraceScope trace(DBG, L"CSettingsPage::SaveData");
    if (!CheckData())
        return false;
    params = m_params;
    return true;
}

bool CSettingsPage::CheckData()
{
    TraceScope trace(DBG, L"CSettingsPage::CheckData");
    if (!ReadPackage())
        return false;

    ReadFolder(); // the edit may still have the focus
    if (!m_params.DestFolder.empty())
        return true;
    set_item_text_at(FolderMarkerItem, LoadStringResource(StringId::RequiredHint));
    FocusItem(FolderEditItem);
    invalidate();
    return false;
}

// --- The packages

bool CSettingsPage::ReadPackage()
{
    const ItemPtr list = find_item_by_path(PackageListItem);
    const ItemPtr chosen = list ? list->ensure_children().find_first(&ZRItem::is_checked) : nullptr;
    if (!chosen || chosen->customdata.empty())
        return false;
    m_params.ListURL = chosen->customdata;
    return true;
}

void CSettingsPage::on_start_preload()
{
    TraceScope trace(DBG, L"CSettingsPage::on_start_preload");
    if (m_params.DestFolder.empty())
        m_params.DestFolder = GetDefaultDownloadLocation();
    SetFolderCtrlText();
    m_preload.Start(m_params.Mode);
    ShowPleaseWaitAnimate(true);
}

void CSettingsPage::on_preload_finished()
{
    TraceScope trace(DBG, L"CSettingsPage::on_preload_finished");
    const std::optional<PreloadResult> result = m_preload.TakeResult();
    if (!result)
        return;
    ShowPleaseWaitAnimate(false);
    ShowErrorPanel(result->packages.empty(), result->errorMessage);
    if (!result->packages.empty())
        LoadPackages(result->packages);
    update_layout(true);
    set_focus();
}

void CSettingsPage::WaitStopping()
{
    TraceScope trace(DBG, L"CSettingsPage::WaitStopping");
    m_preload.Stop();
}

void CSettingsPage::ShowPleaseWaitAnimate(bool show)
{
    TraceScope trace(DBG, L"CSettingsPage::ShowPleaseWaitAnimate");
    for (const wchar_t* const content : {L"error_panel", L"central_place", L"buttons"})
        set_item_visible_by_path(content, !show);
    set_item_visible_by_path(L"pleasewait_animate", show);
    if (const ControlPtr movie = get_item_control(L"pleasewait_animate"))
        zri::signals::emit_signal(movie.get(), show ? L"Start" : L"Stop");
    update_layout(true);
}

void CSettingsPage::ShowErrorPanel(bool show, const std::wstring& message)
{
    TraceScope trace(DBG, L"CSettingsPage::ShowErrorPanel");
    set_item_text_at(L"error_description", message);
    PrepareSiteLink(L"on_error_link_download_from_site");
    set_item_visible_by_path(L"error_panel", show);
    set_item_visible_by_path(L"central_place", !show);
    set_item_visible_by_path(L"btn_download", !show);
}

// A single package is shown as a text. It is in the hidden list all the same, where CheckData finds it.
void CSettingsPage::LoadPackages(const std::vector<PackageChoice>& packages)
{
    TraceScope trace(DBG, L"CSettingsPage::LoadPackages");
    const bool single = packages.size() == 1;
    set_item_text_at(L"single_package_text", packages.front().name);
    set_item_visible_by_path(L"single_package_label", single);
    set_item_visible_by_path(L"single_text_block", single);
    set_item_visible_by_path(L"packages_label", !single);
    set_item_visible_by_path(PackageListItem, !single);
    FillPackageList(packages);
}

void CSettingsPage::FillPackageList(const std::vector<PackageChoice>& packages)
{
    const ItemPtr list = find_item_by_path(PackageListItem);
    const ItemPtr rowTemplate = find_item_by_path(L"template_radio_button");
    if (!list || !rowTemplate)
        return;
    ZRItemList& rows = list->ensure_children();
    rows.clear();
    ItemPtr chosen;
    for (const PackageChoice& package : packages) {
        const ItemPtr row = rows.insert_clone(rowTemplate);
        row->name = package.id;
        row->customdata = package.location;
        row->set_visible(true);
        set_item_text(row->find_child(L"text"), package.name);
        if (!chosen || IsAt(package, m_params.ListURL))
            chosen = row;
    }
    set_item_checked(chosen, true);
    list->set_layout_height(std::min(MaxListHeight, LONG(rows.size()) * rowTemplate->get_layout_height()));
    update_layout(true);
    ensure_item_visible(chosen);
}

// --- The folder

void CSettingsPage::on_browse_folder()
{
    TraceScope trace(DBG, L"CSettingsPage::on_browse_folder");
    ReadFolder();
    std::wstring folder = DisplayPath(m_params.DestFolder);
    if (!ChooseFolder(get_hwnd(), LoadStringResource(StringId::SelectFolder), folder))
        return;
    m_params.DestFolder = PathFromDisplay(folder);
    SetFolderCtrlText();
}

void CSettingsPage::ReadFolder()
{
    if (!m_folderEdit)
        return;
    const std::wstring typed = m_folderEdit->get_window_text();
    if (typed == DisplayPath(m_params.DestFolder))
        return;
    std::wstring text = typed;
    TrimSpaces(text);
    m_params.DestFolder = FolderFromInput(text);
    SetFolderCtrlText();
}

void CSettingsPage::SetFolderCtrlText()
{
    TraceScope trace(DBG, L"CSettingsPage::SetFolderCtrlText");
    if (m_folderEdit)
        m_folderEdit->set_window_text(DisplayPath(m_params.DestFolder));
    set_item_text_at(FolderMarkerItem, m_params.DestFolder.empty() ? LoadStringResource(StringId::RequiredMark) : L"");
    invalidate();
}
