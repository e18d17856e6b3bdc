#include "common/zri/items/animation.h"

#include "common/zri/items/animation_manager.h"
#include "common/zri/zri_utils.h"

#include <gtest/gtest.h>

using namespace zri::animation;
namespace CopyOption = ZRILibrary::CopyOption;

namespace {

struct Variable final : variable {
    explicit Variable(double initial) : current(initial) {}
    double value() const override { return current; }
    bool in_storyboard() const override { return running; }

    double current;
    double goal = 0;
    bool running = false;
};

// Writes down what it is asked for. Each update takes every running variable half of its remaining way.
struct Manager final : animation_manager {
    struct Storyboard final : storyboard {
        explicit Storyboard(Manager& owner) : manager(owner) {}

        void add_transition(const variable_ptr& target, const parabolic_transition& transition) override
        {
            Add("lead", target, transition.final_value);
        }
        keyframe add_keyframe_after_last_transition() override { return 7; }
        void add_transition_until(const variable_ptr& target, const accelerate_decelerate_transition& transition,
                                  keyframe end) override
        {
            EXPECT_EQ(end, 7);
            Add("follow", target, transition.final_value);
        }
        void schedule(double time) override { manager.story += "start at " + std::to_string(int(time)); }

        void Add(const std::string& role, const variable_ptr& target, double goal)
        {
            const auto& added = manager.variables.emplace_back(std::static_pointer_cast<Variable>(target));
            added->goal = goal;
            added->running = true;
            manager.story += role + " " + std::to_string(int(added->current)) + ">" + std::to_string(int(goal)) + ", ";
        }

        Manager& manager;
    };

    variable_ptr create_variable(double initial) override { return std::make_shared<Variable>(initial); }
    std::unique_ptr<storyboard> create_storyboard() override { return std::make_unique<Storyboard>(*this); }
    double current_time() const override { return 42; }
    bool is_busy() const override { return !variables.empty(); }
    void update(double /*time*/) override
    {
        for (const auto& each : variables)
            each->current = (each->current + each->goal) / 2;
    }

    std::vector<std::shared_ptr<Variable>> variables;
    std::string story;
};

class Animation : public testing::Test {
protected:
    Animation()
    {
        install_manager(manager);
        props.rect = {0, 0, 50, 20};
        props.color = RGB(200, 0, 0) | 0x7F000000;
    }

    bool Change(const RECT& rect, COLORREF color, uint16_t groups)
    {
        const ZRItemProps before = props;
        props.rect = rect;
        props.color = color;
        storyboard_scope scope;
        const bool added = add_item_state_animation(scope, props, before, props, groups);
        EXPECT_EQ(scope.empty(), !added);
        scope.schedule();
        return added;
    }

    std::shared_ptr<Manager> manager = std::make_shared<Manager>();
    ZRItemProps props;
};

TEST_F(Animation, DoesNothingWithoutAManager)
{
    manager.reset();
    EXPECT_FALSE(Change({9, 9, 99, 99}, 0, CopyOption::full));
    update();
    EXPECT_FALSE(is_animated(props));
    EXPECT_FALSE(is_busy());
}

TEST_F(Animation, IgnoresGroupsOutsideTheMask)
{
    EXPECT_FALSE(Change(props.rect, 0, CopyOption::pos));
    EXPECT_EQ(manager->story, "");
}

TEST_F(Animation, IsLedByTheLongestWayAndReadBackOnTheWay)
{
    EXPECT_TRUE(Change({100, 0, 160, 20}, RGB(0, 0, 0) | 0x7F000000, CopyOption::full));
    EXPECT_EQ(manager->story, "lead 200>0, follow 0>100, follow 50>60, start at 42");
    update();
    EXPECT_TRUE(is_busy() && is_animated(props));

    ZRItemProps shown = props;
    EXPECT_TRUE(apply_animated_values(props, shown));
    EXPECT_EQ(shown.rect.left, 50);
    EXPECT_EQ(shown.width(), 55);
    EXPECT_EQ(shown.height(), 20);
    EXPECT_EQ(shown.color, RGB(100, 0, 0) | 0x7F000000);

    clear_all();
    EXPECT_FALSE(is_animated(props));
}

TEST_F(Animation, GoesOnFromWhereItStands)
{
    Change({100, 0, 150, 20}, props.color, CopyOption::pos);
    update();
    manager->story.clear();
    Change({10, 0, 60, 20}, props.color, CopyOption::pos);
    EXPECT_EQ(manager->story, "lead 50>10, start at 42");
}

TEST_F(Animation, MovesRectangles)
{
    const RECT rect{0, 40, 10, 50};
    storyboard_scope scope;
    EXPECT_FALSE(add_rect_animation(scope, rect, rect, rect));
    EXPECT_TRUE(add_rect_animation(scope, rect, {0, 0, 10, 10}, rect));
    update();
    RECT shown = rect;
    EXPECT_TRUE(apply_animated_values(rect, shown));
    EXPECT_EQ(shown.top, 20);
    EXPECT_EQ(shown.bottom, 30);
}

TEST_F(Animation, StartsAtTheEndOfAnUpdateScopeForTheItemsThatStillLive)
{
    const ZRILibrary::ItemPtr item = ZRILibrary::ZRItem::make_named();
    const ZRILibrary::ItemPtr moved = item->add_child(L"moved");
    item->add_child(L"removed");
    {
        const ZRILibrary::LayoutUpdateScope animated(item, CopyOption::pos, false);
        moved->set_rect({0, 40, 10, 50}, false);
        item->children->remove_by_name(L"removed")->move_to(9, 9, false);
        EXPECT_EQ(manager->story, "");
    }
    EXPECT_EQ(manager->story, "lead 0>40, start at 42");
    EXPECT_TRUE(is_animated(moved->props));
}

} // namespace
