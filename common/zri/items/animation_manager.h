#pragma once
// What the animation service (animation.h) needs of the engine that computes values over time. The program installs
// no engine.

#include <map>
#include <memory>

namespace zri::animation {

class variable {
public:
    virtual ~variable() = default;
    virtual double value() const = 0;
    virtual bool in_storyboard() const = 0;
};

using variable_ptr = std::shared_ptr<variable>;

// Takes as long as the distance needs at this acceleration.
struct parabolic_transition {
    double final_value;
    double final_velocity;
    double acceleration;
};

struct accelerate_decelerate_transition {
    double duration;
    double final_value;
    double acceleration_ratio;
    double deceleration_ratio;
};

class storyboard {
public:
    using keyframe = int;

    virtual ~storyboard() = default;
    virtual void add_transition(const variable_ptr& target, const parabolic_transition& transition) = 0;
    virtual keyframe add_keyframe_after_last_transition() = 0;
    // Stretches the transition from the storyboard's start to the key frame.
    virtual void add_transition_until(const variable_ptr& target, const accelerate_decelerate_transition& transition,
                                      keyframe end) = 0;
    virtual void schedule(double time) = 0;
};

class rect_animation;
class item_state_animation;

class animation_manager {
public:
    virtual ~animation_manager() = default;

    virtual variable_ptr create_variable(double initialValue) = 0;
    // A manager that reports the end of storyboards attaches its handler here.
    virtual std::unique_ptr<storyboard> create_storyboard() = 0;
    virtual double current_time() const = 0; // in seconds
    virtual void update(double time) = 0;
    virtual bool is_busy() const = 0;

    // The service's records, by the address of what they animate. They live as long as the manager.
    std::map<const void*, std::shared_ptr<rect_animation>> rects;
    std::map<const void*, std::shared_ptr<item_state_animation>> item_states;
};

// The service does not own the manager, and stops using it when it is destroyed.
void install_manager(std::weak_ptr<animation_manager> manager);

} // namespace zri::animation
