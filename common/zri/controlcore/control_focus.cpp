// The keyboard focus: one item of a control, known also to the hosted controls around that item.

#include "common/errorhandling/errorhandling.h"
#include "common/zri/controlcore/item_routing.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_control.h"
#include "common/zri/zri_signals_batch.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

// The controls that an item lies in.
struct FocusHosts {
    ControlPtr nearest;
    ControlPtr window; // the nearest one that is a window

    FocusHosts(const ZRItemList& items, const ItemPtr& item)
    {
        if (!item)
            return;
        for (const ItemPtr& ancestor : items.ancestors(item)) {
            if (!ancestor->window_control)
                continue;
            nearest = ancestor->window_control;
            if (nearest->is_window())
                window = nearest;
        }
    }
};

void move_focus_windows(ZriControlBase& control, const ItemPtr& previous, const ItemPtr& item)
{
    const ControlPtr hosted = item ? item->window_control : nullptr;
    if (const ControlPtr previousHosted = previous ? previous->window_control : nullptr)
        previousHosted->on_focus_changed(false, false);
    if (hosted)
        hosted->on_focus_changed(true, true);

    const FocusHosts from(*control.get_items_ptr(), previous);
    const FocusHosts to(*control.get_items_ptr(), item);
    if (from.nearest && from.nearest != to.nearest)
        from.nearest->on_focus_changed(false, false);
    if (from.window)
        from.window->focus_state().item.reset();
    if (to.nearest)
        to.nearest->on_focus_changed(true, !hosted);
    if (to.window)
        to.window->focus_state().item = item;
    if (item && !hosted && !to.nearest)
        control.set_focus();
}

// Finds the item that Tab leads to: by the layout's pairs where they apply, else in the order of the tree.
class TabSearch {
public:
    TabSearch(ZriControlBase& control, ItemPtr start, bool reverse)
        : m_items(control.get_items())
        , m_current(std::move(start))
        , m_flags(FindFlag::focusable | Reachable | FindFlag::descend | (reverse ? FindFlag::reverse : 0))
    {
        const auto resolve = [&](const std::wstring& path) {
            ItemPtr item = m_items->find_by_path(path, Reachable);
            return control.can_take_focus(item) ? item : nullptr;
        };
        for (const TabOrderPair& pair : control.get_load_context().tabOrder)
            m_pairs.push_back({resolve(reverse ? pair.next : pair.item), resolve(reverse ? pair.item : pair.next)});
    }

    ItemPtr find()
    {
        // Pairs may form a circle of items that take no focus. Each end of a pair restarts the scan at most once.
        size_t restartsLeft = 2 * m_pairs.size();
        while (scan_pairs() == Scan::Restart && restartsLeft > 0)
            --restartsLeft;
        return m_found ? m_found : m_items->find_next(m_current, m_flags);
    }

private:
    static constexpr uint32_t Reachable = FindFlag::visible | FindFlag::enabled;

    enum class Scan { Done, Restart };
    struct Pair {
        ItemPtr from; // empty: the pair names the first stop
        ItemPtr to;
    };

    Scan scan_pairs()
    {
        for (const auto& [from, to] : m_pairs) {
            if (from == m_current && (from || to))
                return jump_to(to);
            if (from && m_current && from->has_descendant(m_current))
                return continue_inside(from);
        }
        return Scan::Done;
    }

    Scan jump_to(const ItemPtr& target)
    {
        if (!target || target->is_active()) {
            m_found = target;
            return Scan::Done;
        }
        m_current = target;
        if (!target->has_children())
            return Scan::Restart;
        m_flags &= ~FindFlag::reverse;
        return Scan::Done;
    }

    Scan continue_inside(const ItemPtr& group)
    {
        m_found = group->children->find_next(m_current, m_flags | FindFlag::no_wrap);
        if (m_found)
            return Scan::Done;
        m_current = group;
        return Scan::Restart;
    }

    const ItemListPtr m_items;
    ItemPtr m_current;
    uint32_t m_flags;
    std::vector<Pair> m_pairs;
    ItemPtr m_found;
};

} // namespace

ItemPtr ZriControlBase::change_kbd_focus(const ItemPtr& item, bool byTab)
{
    ItemPtr previous = get_focus_item();
    if (previous == item || (item && !get_items_ptr()->contains(item))) // or it belongs to another control
        return previous;
    // A slot may release the control, and whatever `item` refers to.
    const ControlPtr keepAlive = weak_from_this().lock();
    const ItemPtr next = item; // NOLINT(performance-unnecessary-copy-initialization)

    if (previous) {
        m_focus.item.reset(); // first: a slot that moves the focus must not raise these signals again
        emit_item_signal(previous.get(), L"on_lost_focus", previous);
        emit_item_signal(this, L"item_lost_focus", next);
        LOG(DBG2, L"ZRI: focus removed from '" << previous->name << L"'");
    }
    // Where a slot has put the focus, it stays.
    if (next && !get_focus_item()) {
        m_focus.item = next;
        LOG(DBG2, L"ZRI: focus set to '" << next->name << L"'");
        emit_item_signal(next.get(), L"on_got_focus", next);
        emit_item_signal(this, L"item_got_focus", next);
        if (const ControlPtr hosted = next->window_control; hosted && byTab)
            zri::signals::emit_signal(hosted.get(), L"FocusSetByTab");
    }
    move_focus_windows(*this, previous, get_focus_item());
    RedrawWindow(get_hwnd(), nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN | RDW_INVALIDATE);
    return previous;
}

void ZriControlBase::set_kbd_focus_by_path(const std::wstring& path, bool byTab)
{
    change_kbd_focus(find_item_by_path(path), byTab);
}

void ZriControlBase::clear_focus(bool all)
{
    const ControlPtr keepAlive = weak_from_this().lock();
    // First, because this takes the focus from the hosted controls around the item too, and tells the item once.
    change_kbd_focus(nullptr);
    if (all && !get_focus_item()) {
        for (const ItemPtr& item : hosting_items(*this))
            if (const ControlPtr hosted = item->window_control)
                hosted->clear_focus(hosted->is_window());
    }
    invalidate();
}

ItemPtr ZriControlBase::focus_next_item(const ItemPtr& start, bool reverse)
{
    const ControlPtr keepAlive = weak_from_this().lock();
    ItemPtr next = TabSearch(*this, start, reverse).find();
    ensure_item_visible(next);
    change_kbd_focus(next, true);
    return next;
}

bool ZriControlBase::can_take_focus(const ItemPtr& item) const
{
    return item && item->is_visible() && std::ranges::all_of(get_items_ptr()->ancestors(item), &ZRItem::is_visible);
}

void ZriControlBase::on_focus_changed(bool hasFocus, bool takeFocus)
{
    if (std::exchange(m_focus.has_focus, hasFocus) != hasFocus)
        zri::signals::emit_signal(this, hasFocus ? L"got_focus" : L"lost_focus");
    if (hasFocus && takeFocus)
        set_focus();
}

} // namespace ZRILibrary
