// Slots that open an address or a file with the user's programs.

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/log.h"
#include "common/helpers/strings.h"
#include "common/subsystemhelpers/ui/executionhelper.h"
#include "common/zri/app/message_boxes.h"
#include "common/zri/zri_control.h"
#include "common/zri/zritem.h"
#include "platform/files.h"

namespace ZRILibrary {

namespace {

std::wstring link_target(const ItemPtr& item)
{
    return item ? Trim(item->customdata) : std::wstring();
}

template <class Open>
void open_or_warn(ZriControlBase& control, const std::wstring& target, const Open& open)
{
    if (target.empty())
        return;
    try {
        open();
    } catch (const HRX& error) {
        LOG(ERR, FormatErrorText(error));
        control.message_box(FormatErrorText(error, ErrorTextDescriptionOnly) + L"\r\n" + target, MessageBoxWarning);
    }
}

} // namespace

void ZriControlBase::link_clicked(const std::wstring& url)
{
    open_or_warn(*this, url, [&] { ExecutionHelper::OpenUrl(url); });
}

void ZriControlBase::link_shell_exec(const std::wstring& path, const std::wstring& verb)
{
    open_or_warn(*this, DisplayPath(path), [&] { ExecutionHelper::ShellExec(path, verb); });
}

void ZriControlBase::link_item_clicked(const ItemPtr& item)
{
    link_clicked(link_target(item));
}

void ZriControlBase::link_shell_open(const ItemPtr& item)
{
    link_shell_exec(link_target(item), L"open");
}

void ZriControlBase::link_shell_explore(const ItemPtr& item)
{
    link_shell_exec(link_target(item), L"explore");
}

} // namespace ZRILibrary
