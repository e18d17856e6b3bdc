#include "common/zri/controlcore/scroll_state.h"

#include "common/zri/controlcore/scrollbar.h"
#include "common/zri/items/item_list.h"

namespace ZRILibrary {
namespace {

bool is_bar_index(int index)
{
    return index == SB_HORZ || index == SB_VERT;
}

ItemPtr find_in_layer(const ItemListPtr& layer, int index, const wchar_t* horizontal, const wchar_t* vertical)
{
    return layer && is_bar_index(index) ? layer->find_item(index == SB_VERT ? vertical : horizontal) : nullptr;
}

} // namespace

ScrollState::~ScrollState()
{
    for (const auto& reference : bars) {
        if (const auto control = reference.lock())
            control->set_owner(nullptr);
    }
}

std::shared_ptr<ZriScrollbar> ScrollState::bar(int index) const
{
    return is_bar_index(index) ? bars[index].lock() : nullptr;
}

ItemPtr ScrollState::bar_item(int index) const
{
    return find_in_layer(layer, index, L"horz_scrollbar", L"vert_scrollbar");
}

ItemPtr ScrollState::placeholder_item(int index) const
{
    return find_in_layer(layer, index, L"horz_scrollbar_placeholder", L"vert_scrollbar_placeholder");
}

} // namespace ZRILibrary
