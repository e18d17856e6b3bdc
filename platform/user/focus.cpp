#include "platform/user/focus.h"

#include "platform/user/input.h"
#include "platform/user/visibility.h"
#include "platform/user/windowtable.h"

#include <utility>

namespace User {

namespace {

WPARAM AsParameter(HWND window)
{
    return reinterpret_cast<WPARAM>(window);
}

// A handler may move the focus again; the nested call then sends the remaining messages.
HWND MoveFocus(InputState& input, HWND window)
{
    if (input.focus != window)
        EndComposition(input);
    const HWND before = std::exchange(input.focus, window);
    if (before == window)
        return before;
    if (before)
        SendMessageW(before, WM_KILLFOCUS, AsParameter(window), 0);
    if (window && input.focus == window)
        SendMessageW(window, WM_SETFOCUS, AsParameter(before), 0);
    CurrentHost()->FocusMoved();
    return before;
}

bool LiesInside(HWND window, const Window& ancestor)
{
    const WindowPtr found = FindWindowObject(window);
    return found && found->IsInside(ancestor);
}

void MoveActivation(InputState& input, Window* root)
{
    const HWND window = root ? root->handle : nullptr;
    const HWND before = std::exchange(input.active, window);
    if (before == window)
        return;
    if (before)
        SendMessageW(before, WM_ACTIVATE, FALSE, reinterpret_cast<LPARAM>(window));
    if (window && input.active == window)
        SendMessageW(window, WM_ACTIVATE, TRUE, reinterpret_cast<LPARAM>(before));
}

bool CanTakeKeyboard(const Window& window)
{
    return window.IsVisible() && !window.IsDisabled() && !window.destroying && window.native &&
           !(window.extendedStyle & WS_EX_NOACTIVATE);
}

// Returns the window to activate next: the owner, or else the topmost window that can take the focus.
WindowPtr Successor(const Window& leaving)
{
    if (WindowPtr owner = leaving.owner.lock(); owner && CanTakeKeyboard(owner->Root()))
        return FindWindowObject(owner->Root().handle);
    for (const WindowPtr& window : TopLevelWindows())
        if (window.get() != &leaving && window->queue == leaving.queue && CanTakeKeyboard(*window))
            return window;
    return nullptr;
}

bool CanFocus(const Window& window)
{
    for (const Window* part = &window; part; part = part->parent.get())
        if (part->IsDisabled() || part->destroying || part->messageOnly)
            return false;
    return true;
}

// A child passes the focus to its parent; any other window passes it to the next active window.
void PassOnKeyboard(InputState& input, Window& window)
{
    if (input.active == window.handle) {
        const WindowPtr next = Successor(window);
        if (next)
            next->native->Activate();
        MoveActivation(input, next.get());
    }
    if (!LiesInside(input.focus, window))
        return;
    const WindowPtr heir = window.parent ? window.parent : FindWindowObject(input.active);
    MoveFocus(input, heir && CanFocus(*heir) ? heir->handle : nullptr);
}

// The window system activates only the main window. Returns its popup that last had the focus, if any.
WindowPtr LastPopupOf(const InputState& input, const Window& root)
{
    const WindowPtr last = FindWindowObject(input.active ? input.active : input.focusToRestore);
    const WindowPtr popup = last ? FindWindowObject(last->Root().handle) : nullptr;
    const bool owned = popup && popup.get() != &root && GetAncestor(popup->handle, GA_ROOTOWNER) == root.handle;
    return owned && popup->IsVisible() && !popup->destroying ? popup : nullptr;
}

} // namespace

void ActivateByProgram(Window& root)
{
    InputState& input = *CurrentInput();
    if (input.active == root.handle || !root.native || root.destroying || !input.foreground)
        return;
    root.native->Activate();
    MoveActivation(input, &root);
}

void ActivateIfWanted(Window& root)
{
    if (CanTakeKeyboard(root))
        ActivateByProgram(root);
}

void ActivateBySystem(Window* root)
{
    InputState& input = *CurrentInput();
    const bool wasForeground = std::exchange(input.foreground, root != nullptr);
    if (wasForeground != input.foreground)
        ShowPopups(root);
    if (root) {
        const WindowPtr popup = LastPopupOf(input, *root);
        MoveActivation(input, popup ? popup.get() : root);
    } else if (wasForeground) {
        input.focusToRestore = input.focus;
        MoveActivation(input, nullptr);
        MoveFocus(input, nullptr);
    }
}

void FocusActivated(Window& window)
{
    InputState& input = *CurrentInput();
    if (LiesInside(input.focus, window))
        return;
    const HWND last = std::exchange(input.focusToRestore, nullptr);
    SetFocus(LiesInside(last, window) ? last : window.handle);
    // In order, because a window may refuse to take the focus from another: a page does not take it from a question.
    // Wishes for other main windows are dropped: the user has chosen this one.
    for (const HWND wish : std::exchange(input.focusWishes, {}))
        if (GetAncestor(wish, GA_ROOTOWNER) == GetAncestor(window.handle, GA_ROOTOWNER))
            SetFocus(wish);
}

void ReleaseInput(Window& window)
{
    InputState* const input = CurrentInput();
    if (!input || window.messageOnly)
        return;
    if (LiesInside(input->capture, window))
        ReleaseCapture();
    if (LiesInside(input->hover.window, window))
        input->hover = {};
    PassOnKeyboard(*input, window);
}

} // namespace User

using namespace User;

HWND GetFocus()
{
    const InputState* const input = CurrentInput();
    return input ? input->focus : nullptr;
}

HWND GetActiveWindow()
{
    const InputState* const input = CurrentInput();
    return input ? input->active : nullptr;
}

HWND SetFocus(HWND handle)
{
    InputState* const input = CurrentInput();
    if (!input)
        return nullptr;
    if (!handle)
        return MoveFocus(*input, nullptr);
    const WindowPtr window = FindOwnWindow(handle);
    if (!window)
        return nullptr;
    if (!CanFocus(*window)) {
        FailWith(ERROR_INVALID_PARAMETER);
        return nullptr;
    }
    if (!input->foreground) {
        std::erase(input->focusWishes, handle);
        input->focusWishes.push_back(handle);
        return nullptr;
    }
    const HWND before = input->focus;
    if (input->active != window->Root().handle)
        input->focusToRestore = handle; // on activation, its top-level window passes the focus to it
    ActivateByProgram(window->Root());
    if (input->focus != handle && CanFocus(*window)) // the activation may have destroyed it
        MoveFocus(*input, handle);
    return before;
}
