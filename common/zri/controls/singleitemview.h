#pragma once
// Shows those of its top-level items that a state selects; tag "single_item_view".
//
// Bit i of the state shows item i. With the property "item_masks", one number for each item, an item is shown when its
// number equals the whole state. The property "state" is the initial state, and always selects by bits.

#include "common/zri/zri_control.h"

namespace ZRILibrary {

class CSingleItemView : public ZriControl {
public:
    // Slots. A bit that is in both masks is set. set_state starts from the state 0.
    void set_state(int32_t setMask, int32_t clearMask);
    void change_state(int32_t setMask, int32_t clearMask);

    ControlPtr clone() override { return clone_as<CSingleItemView>(); }
    bool on_init() override;

private:
    bool is_shown(size_t index) const;

    std::vector<int32_t> m_itemMasks;
    int32_t m_state = 0;
    SignalObject m_signalObject{this, L"CSingleItemView"};
};

} // namespace ZRILibrary
