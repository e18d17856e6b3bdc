#pragma once
// What a control keeps about its scroll bars. The position and the sizes are those of its ScrollSupport.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

namespace ZRILibrary {

class ZriScrollbar;

struct ScrollState {
    ScrollState() = default;
    ~ScrollState(); // a bar that outlives its control no longer reports to it
    ScrollState(const ScrollState&) = delete;
    ScrollState& operator=(const ScrollState&) = delete;

    // Empty for a missing bar, and for an index other than SB_HORZ and SB_VERT.
    std::shared_ptr<ZriScrollbar> bar(int index) const;
    ItemPtr bar_item(int index) const;
    ItemPtr placeholder_item(int index) const; // keeps the bar's place in the layer while the bar is hidden

    ItemListPtr layer;                   // the items that host the bars; empty for a control without scroll bars
    std::weak_ptr<ZriScrollbar> bars[2]; // by SB_HORZ and SB_VERT
    RECT view_rect{};                    // what the visible bars leave to the items
    bool overlay = false;                // the bars lie over the items and take no room
};

} // namespace ZRILibrary
