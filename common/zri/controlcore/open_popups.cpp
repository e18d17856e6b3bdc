#include "common/zri/controlcore/open_popups.h"

#include "common/zri/app/input_messages.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"
#include "common/zri/zritem.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

thread_local std::vector<ItemWeakPtr> openPopups; // in the order of opening

// The visible popups over the main window of `window`, the last opened first.
std::vector<ItemPtr> popups_around(HWND window)
{
    std::vector<ItemPtr> popups = lock_items(openPopups);
    std::erase_if(popups, [&](const ItemPtr& popup) {
        return !popup->is_visible() || !popup->has_window() || !windows_share_root_owner(popup->hwnd, window);
    });
    std::ranges::reverse(popups);
    return popups;
}

// Returns whether the popup had an owner to close it. The slot's result does not tell: a combo box returns 1.
bool ask_to_close(const ItemPtr& popup)
{
    const ControlPtr control = popup->window_control;
    SignalBatch signal(control.get(), L"popup_close");
    const bool connected = signal.has_connected_slot();
    signal.send();
    return connected;
}

} // namespace

void note_popup_opened(const ItemPtr& popup)
{
    note_popup_closed(popup);
    openPopups.push_back(popup);
}

void note_popup_closed(const ItemPtr& popup)
{
    std::erase_if(openPopups, [&](const ItemWeakPtr& open) { return open.expired() || open.lock() == popup; });
}

ItemPtr find_blocking_popup(HWND window)
{
    for (const ItemPtr& popup : popups_around(window)) {
        if (is_same_or_child(popup->hwnd, window))
            break;
        if (is_modal_dialog_window(popup->hwnd))
            return popup;
    }
    return nullptr;
}

bool filter_popup_input(const MSG& message, bool keyIsTaken)
{
    const UINT kind = client_message(message.message);
    const bool isKey = kind == WM_KEYDOWN;
    const bool onlyCloses = kind == WM_LBUTTONDOWN || kind == WM_MBUTTONDBLCLK;
    const bool closesPopups = isKey || onlyCloses || kind == WM_RBUTTONDOWN;
    bool consumed = false;
    for (const ItemPtr& popup : popups_around(message.hwnd)) {
        if (isKey && message.wParam == VK_ESCAPE && !keyIsTaken) {
            ask_to_close(popup);
            return true;
        }
        if (is_same_or_child(popup->hwnd, message.hwnd))
            break;
        if (is_modal_dialog_window(popup->hwnd)) {
            // A button was held when the dialog opened. Its release is swallowed, so the capture would stay for ever.
            if (!isKey && GetCapture() == message.hwnd)
                ReleaseCapture();
            return kind != WM_KEYUP;
        }
        if (closesPopups && is_popup_window(popup->hwnd) && ask_to_close(popup) && onlyCloses)
            consumed = true;
    }
    return consumed;
}

void close_popups_in_background(HWND window)
{
    for (const ItemPtr& popup : popups_around(window)) {
        if (is_modal_dialog_window(popup->hwnd))
            break;
        if (is_popup_window(popup->hwnd))
            ask_to_close(popup);
    }
}

bool filter_close_request(HWND window)
{
    const ItemPtr popup = find_blocking_popup(window);
    if (popup)
        ask_to_close(popup);
    return popup != nullptr;
}

} // namespace ZRILibrary
