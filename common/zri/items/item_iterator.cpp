#include "common/zri/items/item_iterator.h"

namespace ZRILibrary {

namespace {

bool is_enterable(const ZRItem& item, uint32_t flags)
{
    return (flags & FindFlag::descend) && item.is_drawn_item() && item.has_children() &&
           (item.is_visible() || !(flags & FindFlag::visible)) && (item.is_enabled() || !(flags & FindFlag::enabled));
}

bool stays_in_list(uint32_t flags)
{
    return (flags & FindFlag::no_wrap) && !(flags & FindFlag::descend);
}

} // namespace

bool item_iterator::seek(const ItemPtr& item, Reach reach)
{
    m_path.clear();
    if (!item)
        return false;
    // A row of a long list is found without a look into the rows before it.
    if (const int index = m_root.index_of(item); index >= 0) {
        m_path.push_back({&m_root, size_t(index)});
        return true;
    }
    return seek_in(m_root, item, reach);
}

bool item_iterator::seek_in(const ZRItemList& list, const ItemPtr& item, Reach reach)
{
    m_path.push_back({&list, 0});
    for (const ItemPtr& candidate : list) {
        if (candidate == item)
            return true;
        const bool enter = candidate->children && (reach == Reach::whole_tree || candidate->is_drawn_item());
        if (enter && seek_in(*candidate->children, item, reach))
            return true;
        ++m_path.back().index;
    }
    m_path.pop_back();
    return false;
}

bool item_iterator::step(uint32_t flags)
{
    if (m_path.empty())
        return start(flags);
    return flags & FindFlag::reverse ? step_back(flags) : step_forward(flags);
}

// Only one start is allowed. One whole turn meets every item that can be met, and a walk that began inside a hidden or
// disabled item would never return to where it began.
bool item_iterator::start(uint32_t flags)
{
    if (m_root.empty() || std::exchange(m_hasStarted, true))
        return false;
    const bool reverse = flags & FindFlag::reverse;
    m_path = {{&m_root, reverse ? m_root.size() - 1 : 0}};
    if (reverse)
        enter_last_descendant(flags);
    return true;
}

bool item_iterator::wrap(uint32_t flags)
{
    return !(flags & FindFlag::no_wrap) && start(flags);
}

bool item_iterator::step_forward(uint32_t flags)
{
    if (is_enterable(*item(), flags)) {
        m_path.push_back({item()->children.get(), 0});
        return true;
    }
    while (index() + 1 == m_path.back().list->size()) {
        if (depth() == 1 || stays_in_list(flags))
            return wrap(flags);
        m_path.pop_back();
    }
    ++m_path.back().index;
    return true;
}

bool item_iterator::step_back(uint32_t flags)
{
    if (index() > 0) {
        --m_path.back().index;
        enter_last_descendant(flags);
        return true;
    }
    if (depth() == 1 || stays_in_list(flags))
        return wrap(flags);
    m_path.pop_back();
    return true;
}

void item_iterator::enter_last_descendant(uint32_t flags)
{
    while (is_enterable(*item(), flags))
        m_path.push_back({item()->children.get(), item()->child_count() - 1});
}

} // namespace ZRILibrary
