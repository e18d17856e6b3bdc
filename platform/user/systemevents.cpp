// Applies the window system's changes to top-level windows, in order with the input events.

#include "platform/controls.h"
#include "platform/user/droppedfiles.h"
#include "platform/user/focus.h"
#include "platform/user/geometry.h"
#include "platform/user/visibility.h"
#include "platform/user/windowtable.h"

#include <algorithm>
#include <utility>

namespace User {

using Kind = InputRecord::Kind;

void HandleSystemEvent(InputState& input, const InputRecord& record)
{
    const WindowPtr window = FindWindowObject(record.window);
    if (!window || !window->native || window->destroying)
        return;
    switch (record.kind) {
    case Kind::Activated:
        ActivateBySystem(window.get());
        break;
    case Kind::Deactivated:
        // When activation moves between two windows of this program, the following Activated record handles it.
        if (std::ranges::none_of(input.records, [](const InputRecord& next) { return next.kind == Kind::Activated; }))
            ActivateBySystem(nullptr);
        break;
    case Kind::Moved:
        FollowNativePlace(window);
        break;
    case Kind::Minimized:
    case Kind::Restored:
        FollowNativeState(window, record.kind == Kind::Minimized);
        break;
    case Kind::CloseRequested:
        if (!window->IsDisabled())
            PostMessageW(window->handle, WM_CLOSE, 0, 0);
        break;
    case Kind::Composed:
        input.composing = !record.composed.text.empty();
        SendMessageW(input.focus, WM_IME_COMPOSITION, 0, reinterpret_cast<LPARAM>(&record.composed));
        break;
    case Kind::FilesDropped:
        DropFiles(record);
        break;
    default:
        break;
    }
}

void EndComposition(InputState& input)
{
    if (std::exchange(input.composing, false))
        SendMessageW(input.focus, WM_IME_ENDCOMPOSITION, 0, 0);
}

} // namespace User
