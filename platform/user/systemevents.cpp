// What the window system has done to our top-level windows, told to the windows in order with the input around it.

#include "platform/user/droppedfiles.h"
#include "platform/user/focus.h"
#include "platform/user/geometry.h"
#include "platform/user/visibility.h"
#include "platform/user/windowtable.h"

#include <algorithm>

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
        // From one window of this program to another: the second event says it all.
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
    case Kind::FilesDropped:
        DropFiles(record);
        break;
    default:
        break;
    }
}

} // namespace User
