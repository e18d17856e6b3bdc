// After any change under the pointer, a window looks as if all of it had been painted anew.

#include "tests/zri/support/layoutfixture.h"

#include <random>

using namespace ZRILibrary;

namespace {

class PaintedArea : public LayoutFixture {
protected:
    int Below(int limit) { return int(m_random() % unsigned(limit)); }
    bool OneIn(int count) { return Below(count) == 0; }
    std::string Number(int from, int to) { return std::to_string(from + Below(to - from)); }

    template <size_t Count>
    std::string OneOf(const char* const (&values)[Count])
    {
        return values[Below(int(Count))];
    }

    std::string Attribute(const char* name, const std::string& value)
    {
        return std::string(" ") + name + "=\"" + value + "\"";
    }

    // Without pictures that are scaled or turned: parts of them are rounded differently.
    std::string Look()
    {
        std::string look = Attribute("color", OneOf({"#FF0000", "#00FF00", "#0000FF", "#808080", "#FFB600"}));
        if (OneIn(2))
            look += Attribute("class", OneOf({"set", "shape", "frame", "text", "picture", "shape,text", "frame,text"}));
        if (OneIn(4))
            look += Attribute("frame_width", Number(0, 16));
        if (OneIn(6))
            look += Attribute("ellipse", "1");
        if (OneIn(6))
            look += Attribute("transparency", "128");
        if (OneIn(6))
            look += Attribute("image", OneOf({"info.png", "question.png", "no_such.png"}));
        if (OneIn(3))
            look += Attribute("value", OneOf({"jf", "A text that is longer than its item", "fj\nlines\nfj"})) +
                    Attribute("font_name", "Segoe UI") + Attribute("font_size", OneOf({"10", "24"})) +
                    Attribute("font_italic", Number(0, 2)) + Attribute("font_angle", OneOf({"0", "0", "0", "900"}));
        if (OneIn(3))
            look += Attribute("text_options",
                              OneOf({"DT_NOCLIP", "DT_SINGLELINE", "DT_WORDBREAK", "DT_WORDBREAK,DT_NOCLIP",
                                     "DT_SINGLELINE,DT_CENTER,DT_VCENTER,DT_NOCLIP", "DT_SINGLELINE,DT_END_ELLIPSIS",
                                     "DT_SINGLELINE,DT_RIGHT,DT_BOTTOM,DT_NOCLIP"}));
        return look;
    }

    std::string Place() // often partly outside the item around it
    {
        return Number(-20, 350) + "," + Number(-20, 250) + "," + Number(0, 120) + "," + Number(0, 90);
    }

    std::string RandomItem(int depth)
    {
        const std::string name = "item" + std::to_string(++m_items);
        std::string text = "<" + name + Attribute("rect", Place()) + Look();
        if (OneIn(4))
            text += Attribute("clip", "1");
        if (OneIn(4))
            text += Attribute("focus_margin", Number(0, 9)) + Attribute("active", "1");
        const bool isScrolled = depth > 0 && OneIn(5);
        if (isScrolled)
            text += Attribute("control.type", "zri_control");
        text += ">";
        if (isScrolled)
            text += "<p n=\"control.props\" scrollbars=\"" + Number(0, 2) + "\"/>";
        if (OneIn(2))
            text += "<onhover" + Look() + (OneIn(3) ? Attribute("rect", Place()) : "") + "/>";
        for (int count = depth > 0 ? Below(4) : 0; count > 0; --count)
            text += RandomItem(depth - 1);
        return text + "</" + name + ">";
    }

    void ScrollAtRandom()
    {
        for (const ItemPtr& item :
             Root().get_items()->collect([](const ItemPtr& item) { return bool(item->window_control); }))
            item->window_control->SetScrollOffset(Below(40), Below(40), true);
        Root().change_kbd_focus(Root().get_items()->find_if([](const ItemPtr& item) { return item->is_active(); }));
    }

private:
    int m_items = 0; // named by their number
    std::mt19937 m_random{uint32_t(testing::UnitTest::GetInstance()->random_seed() * GTEST_FLAG_GET(shuffle))};
};

TEST_F(PaintedArea, IsRepaintedWhereverThePointerGoes)
{
    constexpr int layouts = 100;
    std::string shortest; // of those that show the fault
    int stale = 0;
    for (int index = 0; index < layouts; ++index) {
        std::string layout = "<layout>";
        for (int count = 2 + Below(6); count > 0; --count)
            layout += RandomItem(2);
        layout += "</layout>";
        Load(layout);
        ScrollAtRandom();
        bool isStale = false;
        for (int step = 0; step < 4 && !isStale; ++step) {
            MoveTo({Below(400), Below(300)});
            isStale = HasStalePixels();
        }
        stale += isStale;
        if (isStale && (shortest.empty() || layout.size() < shortest.size()))
            shortest = layout;
    }
    EXPECT_EQ(stale, 0) << shortest;
}

} // namespace
