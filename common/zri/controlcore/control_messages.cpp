// The message boxes of a control.

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/log.h"
#include "common/zri/app/message_boxes.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/dialog_wrapper.h"
#include "common/zri/controlcore/open_popups.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/zri_control.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

DialogResult run_message_box(ZriControlBase& owner, const std::wstring& text, const std::wstring& layout, SIZE size,
                             bool wait)
{
    const auto dialog = zri::dialogs::create_dialog(&owner, layout);
    if (!dialog)
        return DialogResult::None;
    dialog->set_item_text(L"message_text", text);
    if (size.cx != 0 && size.cy != 0)
        dialog->set_size(size.cx, size.cy);
    if (wait)
        return dialog->exec();
    return dialog->Show() == 0 ? DialogResult::Shown : DialogResult::None;
}

} // namespace

DialogResult ZriControlBase::show_message_box_by_xml(const std::wstring& text, const std::wstring& layout, SIZE size,
                                                     bool wait)
{
    // A box stacks on a modal dialog, but not on another box.
    ControlPtr owner = safe_shared_from_this();
    if (const ItemPtr popup = find_blocking_popup(get_hwnd())) {
        if (is_message_box_window(popup->hwnd)) {
            LOG(WARN, L"ZRI: another message box is open, so this one is not shown: " << text);
            update_popup_position();
            return DialogResult::None;
        }
        owner = popup->window_control;
    }

    try {
        return run_message_box(*owner, text, layout, size, wait);
    } catch (const HRX& error) {
        LogFailed(L"ZRILibrary::ZriControlBase::show_message_box_by_xml", error);
        return DialogResult::None;
    }
}

DialogResult ZriControlBase::message_box_of_kind(const std::wstring& text, int kind, SIZE size, bool wait)
{
    return show_message_box_by_xml(text, message_box_template(kind, MessageBoxInfo), size, wait);
}

bool ZriControlBase::message_box(const std::wstring& text, int kind)
{
    return message_box_of_kind(text, kind, {}, false) != DialogResult::None;
}

bool ZriControlBase::show_error_text(const HRES& error, unsigned formatFlags)
{
    return message_box(FormatErrorText(error, formatFlags), MessageBoxError);
}

LONG ZriControlBase::show_message_box(const std::wstring& text, int32_t kind)
{
    return message_box(text, kind) ? 0 : 1;
}

LONG ZriControlBase::show_error_message_box(const HRES& error)
{
    return show_error_text(error, ErrorTextDescriptionOnly) ? 0 : 1;
}

LONG ZriControlBase::show_message_box_from_node(const HVNodePtr& node)
{
    const SIZE size{clamp_coordinate(get_int_attribute(node, L"width")),
                    clamp_coordinate(get_int_attribute(node, L"height"))};
    const bool wait = get_int_attribute(node, L"exec") != 0;
    const std::wstring layout = get_string_attribute(node, L"xmlPath");
    switch (show_message_box_by_xml(get_string_attribute(node, L"message"), layout, size, wait)) {
    case DialogResult::Accepted:
        return 0;
    case DialogResult::Cancelled:
        return LONG(E_ABORT);
    default:
        return LONG(E_FAIL);
    }
}

} // namespace ZRILibrary
