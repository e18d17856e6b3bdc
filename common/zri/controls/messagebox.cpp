#include "common/zri/controls/messagebox.h"

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/log.h"
#include "common/zri/app/input_messages.h"
#include "common/zri/controls/common/ui_utils.h"
#include "common/zri/items/item_list.h"
#include "common/zri/signals/zri_messages.h"

namespace ZRILibrary {

namespace {

const ClassSlots<CZriMessageBox> slots{
    L"CZriMessageBox",
    make_slot<&CZriMessageBox::CopyTextToClipboard>(L"CopyTextToClipboard"),
};

void append_texts_below(const ZRItem& item, std::wstring& text)
{
    for_each_child(item, [&](const ItemPtr& child) {
        if (child->get_class() == ItemClass::text)
            text += child->get_window_text();
        append_texts_below(*child, text);
    });
}

bool is_copy_key(const MSG& message)
{
    return message.message == WM_KEYDOWN && (message.wParam == 'C' || message.wParam == VK_INSERT) &&
           is_key_held(VK_CONTROL);
}

} // namespace

void CZriMessageBox::CopyTextToClipboard()
{
    const ItemPtr body = find_item_by_path(L"body");
    if (!body)
        return;
    std::wstring text;
    append_texts_below(*body, text);
    UI_Utils::SetClipboardText(get_hwnd(), text);
}

// A key for the rich edit inside copies only what is selected there.
BOOL CZriMessageBox::PreTranslateMessage(MSG* message)
{
    if (message->hwnd == get_hwnd() && is_copy_key(*message)) {
        try {
            CopyTextToClipboard();
        } catch (const HRX& error) {
            LogFailed(L"CZriMessageBox::CopyTextToClipboard", error);
        }
    }
    return ZriModalDialogBaseImpl::PreTranslateMessage(message);
}

BOOL CZriMessageBox::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                          DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_QUERY_MESSAGE_BOX, [] { return 1; });
    return handlers.Handled() ||
           ZriModalDialogBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

} // namespace ZRILibrary
