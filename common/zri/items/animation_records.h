#pragma once
// The variables of one animated object. A record keeps them between animations, so a new animation starts from the
// values that the previous one has reached.

#include "common/zri/items/animation_manager.h"
#include "common/zri/items/item_props.h"

#include <array>

namespace zri::animation {

using ZRILibrary::ZRItemProps;

class rect_animation {
public:
    void animate(animation_manager& manager, storyboard& board, const RECT& from, const RECT& to);
    void apply(RECT& rect) const;

private:
    std::array<variable_ptr, 4> m_variables; // left, top, width, height; each is empty until it first changes
};

class item_state_animation {
public:
    void animate(animation_manager& manager, storyboard& board, const ZRItemProps& from, const ZRItemProps& to,
                 uint16_t groups);
    void apply(ZRItemProps& props) const;
    bool is_busy() const;

private:
    std::array<variable_ptr, 9> m_variables; // those of a rectangle, then angle, red, green, blue, transparency
};

} // namespace zri::animation
