#pragma once
// Lets a change of an item's position, size, colour, angle or transparency run as a smooth transition.
//
//     storyboard_scope scope;
//     add_item_state_animation(scope, item.props, before, item.props, groups);
//     scope.schedule();
//
// The item has its final properties at once; painting asks for the values on the way there. The work is done by an
// animation manager (animation_manager.h). While none is installed, every function here does nothing and returns
// false, so all changes show at once. UI thread only.

#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

namespace zri::animation {

using ZRILibrary::ZRItemProps;

class storyboard;

// The animations that start together.
class storyboard_scope {
public:
    storyboard_scope();
    ~storyboard_scope();

    bool empty() const { return m_empty; }
    void schedule(); // starts them now

    // For adding transitions: the scope is no longer empty. Null if no manager was installed when the scope began.
    storyboard* use_storyboard();

private:
    std::unique_ptr<storyboard> m_storyboard;
    bool m_empty = true;
};

// `key` identifies the animated object by its address. `groups` is a copy-option mask. Both return false when there is
// nothing to animate. A running animation of the same key goes on from where it stands.
bool add_item_state_animation(storyboard_scope& scope, const ZRItemProps& key, const ZRItemProps& from,
                              const ZRItemProps& to, uint16_t groups);
bool add_rect_animation(storyboard_scope& scope, const RECT& key, const RECT& from, const RECT& to);

bool is_animated(const ZRItemProps& key);
// Both write the current values into `target`, and return false when the key has never been animated.
bool apply_animated_values(const ZRItemProps& key, ZRItemProps& target);
bool apply_animated_values(const RECT& key, RECT& target);

void update(); // advances all animations to the current time; called on every paint
bool is_busy();
void clear_all();

} // namespace zri::animation
