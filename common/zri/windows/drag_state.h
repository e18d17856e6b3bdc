#pragma once
// The item drag that a root window carries, from the moment the source window hands it over until it ends.
//
// The root window holds the mouse capture meanwhile. The target is the innermost window of the library under the
// pointer: it is asked for on_drag_feedback and on_drag_over at every move, and for on_drop at the release. A drag that
// ends in any other way changes nothing: an item that was taken out of its list returns to its place.

#include "common/zri/controlcore/drag_info.h"
#include "platform/messages.h"

namespace ZRILibrary {

// Sent to the top-level window. wParam: 1 when a drag begins, 0 when it has ended.
constexpr UINT WM_ZRI_DRAG_STATE = WM_USER + 520;

class DragImage;

// Points are in the client area of the root window.
class ZriDragState {
public:
    ZriDragState();
    ~ZriDragState();

    // Without this window, which shows a translucent picture of the item, drags show only the cursor.
    void create_drag_window(HWND root);
    void destroy_drag_window();

    bool is_dragging() const { return m_drag.has_item(); }
    void start_drag(HWND root, const ZriDragInfo& drag);
    void move(POINT point);
    void drop(POINT point);
    void end_drag(); // without a drop

private:
    ControlPtr change_target(POINT screenPoint);
    ZriDragInfo finish();

    HWND m_root = nullptr;
    ZriDragInfo m_drag;
    std::unique_ptr<DragImage> m_image;
};

} // namespace ZRILibrary
