#include "common/zri/controls/singleitemview.h"

#include "common/zri/items/item_list.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {
namespace {

const ClassSlots<CSingleItemView> slots{
    L"CSingleItemView",
    make_slot<&CSingleItemView::set_state>(L"set_state"),
    make_slot<&CSingleItemView::change_state>(L"change_state"),
};

constexpr size_t state_bits = 32;

} // namespace

bool CSingleItemView::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    ZriControl::on_init();
    if (const HVNodePtr props = get_control_props()) {
        if (props.HasAttribute(L"state"))
            change_state(get_int_attribute(props, L"state"), 0);
        props.GetAttributeData(L"item_masks", HVValueType::ListOf(HVValueType::UInt32), m_itemMasks);
    }
    return true;
}

void CSingleItemView::set_state(int32_t setMask, int32_t clearMask)
{
    m_state = 0;
    change_state(setMask, clearMask);
}

void CSingleItemView::change_state(int32_t setMask, int32_t clearMask)
{
    const ControlPtr self = safe_shared_from_this();
    m_state = (m_state & ~clearMask) | setMask;
    size_t index = 0;
    get_items()->for_each([&](const ItemPtr& item) { item->set_visible(is_shown(index++)); });
    update_layout(true);
    invalidate();
}

bool CSingleItemView::is_shown(size_t index) const
{
    if (m_itemMasks.empty())
        return index < state_bits && ((uint32_t(m_state) >> index) & 1);
    return index < m_itemMasks.size() && m_itemMasks[index] == m_state;
}

} // namespace ZRILibrary
