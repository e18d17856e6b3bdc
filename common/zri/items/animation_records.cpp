#include "common/zri/items/animation_records.h"

#include "common/zri/layouts/rect_math.h"

#include <cmath>
#include <span>
#include <vector>

namespace zri::animation {
namespace {

using namespace ZRILibrary;

constexpr double leading_acceleration = 3000;
constexpr double follower_duration = 1;
constexpr double follower_easing_ratio = 0.3;

// The order of the variables in both records.
enum Channel { Left, Top, Width, Height, Angle, Red, Green, Blue, Transparency, ChannelCount };
using Values = std::array<LONG, ChannelCount>;

constexpr uint16_t group_of_channel[ChannelCount] = {
    CopyOption::pos,   CopyOption::pos,   CopyOption::size,  CopyOption::size,         CopyOption::angle,
    CopyOption::color, CopyOption::color, CopyOption::color, CopyOption::transparency,
};

Values values_of(const RECT& rect)
{
    return {rect.left, rect.top, rect_width(rect), rect_height(rect)};
}

Values values_of(const ZRItemProps& props)
{
    Values values = values_of(props.rect);
    values[Angle] = props.angle;
    values[Red] = uint8_t(props.color);
    values[Green] = uint8_t(props.color >> 8);
    values[Blue] = uint8_t(props.color >> 16);
    values[Transparency] = props.transparency;
    return values;
}

// `values`, with the current value of each variable that exists.
Values current_values(std::span<const variable_ptr> variables, Values values)
{
    for (size_t channel = 0; channel < variables.size(); ++channel) {
        if (variables[channel])
            values[channel] = truncate_coordinate(variables[channel]->value());
    }
    return values;
}

RECT rect_of(const Values& values)
{
    return rect_at({values[Left], values[Top]}, {values[Width], values[Height]});
}

struct Movement {
    variable_ptr target;
    double to;
    double distance;
};

// The variable with the longest way sets the pace; the others arrive with it.
void add_movements(storyboard& board, std::vector<Movement> movements)
{
    if (movements.empty())
        return;
    std::ranges::stable_sort(movements, std::greater(), &Movement::distance);
    const Movement& leader = movements.front();
    board.add_transition(leader.target,
                         {.final_value = leader.to, .final_velocity = 0, .acceleration = leading_acceleration});
    if (movements.size() == 1)
        return;
    const storyboard::keyframe arrival = board.add_keyframe_after_last_transition();
    for (const Movement& follower : std::span(movements).subspan(1)) {
        board.add_transition_until(follower.target,
                                   {.duration = follower_duration,
                                    .final_value = follower.to,
                                    .acceleration_ratio = follower_easing_ratio,
                                    .deceleration_ratio = follower_easing_ratio},
                                   arrival);
    }
}

void animate_variables(animation_manager& manager, storyboard& board, std::span<variable_ptr> variables,
                       const Values& from, const Values& to, uint16_t groups)
{
    std::vector<Movement> movements;
    for (size_t channel = 0; channel < variables.size(); ++channel) {
        if (!(groups & group_of_channel[channel]))
            continue;
        variable_ptr& target = variables[channel];
        if (from[channel] != to[channel])
            target = manager.create_variable(target && target->in_storyboard() ? target->value() : from[channel]);
        if (target)
            movements.push_back({target, double(to[channel]), std::abs(to[channel] - target->value())});
    }
    add_movements(board, std::move(movements));
}

} // namespace

void rect_animation::animate(animation_manager& manager, storyboard& board, const RECT& from, const RECT& to)
{
    animate_variables(manager, board, m_variables, values_of(from), values_of(to), CopyOption::full);
}

void rect_animation::apply(RECT& rect) const
{
    rect = rect_of(current_values(m_variables, values_of(rect)));
}

void item_state_animation::animate(animation_manager& manager, storyboard& board, const ZRItemProps& from,
                                   const ZRItemProps& to, uint16_t groups)
{
    animate_variables(manager, board, m_variables, values_of(from), values_of(to), groups);
}

void item_state_animation::apply(ZRItemProps& props) const
{
    constexpr COLORREF high_byte = 0xFF000000;
    const Values values = current_values(m_variables, values_of(props));
    props.rect = rect_of(values);
    props.angle = int16_t(values[Angle]);
    props.color =
        (props.color & high_byte) | RGB(unsigned(values[Red]), unsigned(values[Green]), unsigned(values[Blue]));
    props.transparency = uint8_t(values[Transparency]);
}

bool item_state_animation::is_busy() const
{
    return std::ranges::any_of(m_variables, [](const variable_ptr& each) { return each && each->in_storyboard(); });
}

} // namespace zri::animation
