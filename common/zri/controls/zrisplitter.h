#pragma once
// Panes with handles between them, which the user drags to share out the room; tag "splitter". The layout that uses it
// supplies the items, usually as a row or a column. A top-level item whose name begins with "splitter_handle" is a
// handle, and the items before and after it are its panes.
//
// Property: "orientation" (horizontal by default). A pane may have the attribute "splitter.item.min_size". A pane
// without a minimum is hidden when its handle is dragged over it, and shown again when the handle is dragged back.
//
// A drag changes the two panes beside the handle and no other. It changes their layout settings, from which the layout
// then places all items: the size of a pane that has one, else its stretch factor.

#include "common/zri/zri_control.h"

#include <map>

namespace ZRILibrary {

struct LayoutAxis;

class CZriSplitter : public ZriControl {
public:
    void SetItemMinSize(const std::wstring& name, int32_t size); // a slot

    ControlPtr clone() override { return clone_as<CZriSplitter>(); }
    bool load_own_layout(const HVNodePtr& node, ZriLoader& loader) override;
    bool on_init() override;
    void set_rect(const RECT& rect, bool update) override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    int fire_onhover(const ItemPtr& item) override;
    int fire_onhoverleave(const ItemPtr& item) override;
    int fire_onbeforeclick(const ItemPtr& item) override;
    int fire_onclickrevoked(const ItemPtr& item) override;
    int fire_onclick(const ItemPtr& item) override;
    int on_drag_move(int x, int y) override;

private:
    // A pane as seen from its handle.
    struct Pane {
        ItemPtr item;   // empty when there is none that the handle may resize
        LONG outerEdge; // the edge that faces away from the handle
        LONG gap;       // between the pane and the handle
    };

    const LayoutAxis& axis() const;
    bool is_handle(const ItemPtr& item) const;
    bool is_inside_handle(const ItemPtr& item) const;
    bool is_collapsed(const ItemPtr& item) const;
    void set_collapsed(const ItemPtr& item, bool collapsed);

    Pane pane_beside(const ItemPtr& handle, bool after) const;
    LONG edge_of_room(int paneIndex, bool after) const;
    bool has_own_position(const ZRItem& item) const; // else the layout places it
    void move_handle(const ItemPtr& handle, LONG position);
    void hold_lengths() const;
    void place_item(ZRItem& item, LONG start, LONG length) const;
    void relayout(); // applies the minimum sizes and the control's bounds again

    void set_resize_cursor();
    void clear_resize_cursor();

    bool m_horizontal = true;
    std::map<std::wstring, LONG> m_minimumSizes; // by the pane's name
    std::vector<ItemWeakPtr> m_collapsed;        // hidden by a drag; other hidden panes are left alone
    ItemPtr m_draggedHandle;
    LONG m_dragOffset = 0; // from the handle's leading edge to the pointer
    SignalObject m_signalObject{this, L"CZriSplitter"};
};

} // namespace ZRILibrary
