#include "common/zri/items/animation.h"

#include "common/zri/items/animation_records.h"
#include "platform/window.h"

namespace zri::animation {
namespace {

std::weak_ptr<animation_manager> g_manager;

template <class Record>
using Records = std::map<const void*, std::shared_ptr<Record>>;

// Null without a manager too.
template <class Record>
std::shared_ptr<Record> find_record(Records<Record> animation_manager::*records, const void* key)
{
    const auto manager = g_manager.lock();
    if (!manager)
        return nullptr;
    const auto found = (*manager.*records).find(key);
    return found == (*manager.*records).end() ? nullptr : found->second;
}

template <class Record, class... Arguments>
bool animate_record(storyboard_scope& scope, Records<Record> animation_manager::*records, const void* key,
                    const Arguments&... arguments)
{
    const auto manager = g_manager.lock();
    storyboard* board = manager ? scope.use_storyboard() : nullptr;
    if (!board)
        return false;
    std::shared_ptr<Record>& record = (*manager.*records)[key];
    if (!record)
        record = std::make_shared<Record>();
    record->animate(*manager, *board, arguments...);
    return true;
}

} // namespace

void install_manager(std::weak_ptr<animation_manager> manager)
{
    g_manager = std::move(manager);
}

storyboard_scope::storyboard_scope()
{
    if (const auto manager = g_manager.lock())
        m_storyboard = manager->create_storyboard();
}

storyboard_scope::~storyboard_scope() = default;

storyboard* storyboard_scope::use_storyboard()
{
    m_empty = !m_storyboard;
    return m_storyboard.get();
}

void storyboard_scope::schedule()
{
    if (const auto manager = g_manager.lock(); manager && !m_empty)
        m_storyboard->schedule(manager->current_time());
}

bool add_item_state_animation(storyboard_scope& scope, const ZRItemProps& key, const ZRItemProps& from,
                              const ZRItemProps& to, uint16_t groups)
{
    const auto changed = uint16_t(from.diff(to) & groups);
    return changed && animate_record(scope, &animation_manager::item_states, &key, from, to, changed);
}

bool add_rect_animation(storyboard_scope& scope, const RECT& key, const RECT& from, const RECT& to)
{
    return !EqualRect(&from, &to) && animate_record(scope, &animation_manager::rects, &key, from, to);
}

bool is_animated(const ZRItemProps& key)
{
    const auto record = find_record(&animation_manager::item_states, &key);
    return record && record->is_busy();
}

bool apply_animated_values(const ZRItemProps& key, ZRItemProps& target)
{
    const auto record = find_record(&animation_manager::item_states, &key);
    if (record)
        record->apply(target);
    return record != nullptr;
}

bool apply_animated_values(const RECT& key, RECT& target)
{
    const auto record = find_record(&animation_manager::rects, &key);
    if (record)
        record->apply(target);
    return record != nullptr;
}

void update()
{
    if (const auto manager = g_manager.lock())
        manager->update(manager->current_time());
}

bool is_busy()
{
    const auto manager = g_manager.lock();
    return manager && manager->is_busy();
}

void clear_all()
{
    if (const auto manager = g_manager.lock()) {
        manager->rects.clear();
        manager->item_states.clear();
    }
}

} // namespace zri::animation
