#include "demouser.h"

#include <gtest/gtest.h>

namespace {

constexpr QPoint TextBox(120, 106);
constexpr QPoint MenuButton(74, 516);
constexpr QPoint QuestionButton(186, 516);
constexpr QPoint EmptyPlace(600, 450);

const QColor Accent(13, 113, 185);

// The smallest rectangle around everything that is clearly darker than its white ground.
QRect InkIn(const QImage& screen, QRect area)
{
    QRect ink;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x)
            if (qGray(screen.pixel(x, y)) < 160)
                ink |= QRect(x, y, 1, 1);
    return ink;
}

void ExpectPage(const QImage& screen)
{
    ASSERT_EQ(screen.size(), QSize(864, 560));
    EXPECT_EQ(screen.pixelColor(0, 0), Accent);
    EXPECT_EQ(screen.pixelColor(863, 559), Accent);
    EXPECT_EQ(screen.pixelColor(862, 558), QColor(Qt::white));
    EXPECT_EQ(screen.pixelColor(40, 55), Accent);
    EXPECT_EQ(screen.pixelColor(40, 56), QColor(Qt::white));
    // The frames around the controls, and the controls inside them.
    EXPECT_EQ(screen.pixelColor(24, 100), QColor(200, 200, 200));
    EXPECT_EQ(screen.pixelColor(25, 100), QColor(Qt::white));
    EXPECT_EQ(screen.pixelColor(416, 300), QColor(Qt::white));
    EXPECT_EQ(screen.pixelColor(415, 300), QColor(200, 200, 200));

    const QRect text = InkIn(screen, {241, 379, 173, 23});
    EXPECT_FALSE(text.isEmpty()) << "the label's text";
    EXPECT_GT(text.left(), 241);
    EXPECT_LT(text.right(), 413);
}

void UseText(DemoUser& user)
{
    user.Click(TextBox);
    user.Type("Hello World");
    EXPECT_TRUE(user.WaitForEvent("text Hello World"));
    user.Press("shift+Home");
    user.Press("ctrl+x");
    EXPECT_TRUE(user.WaitForEvent("text "));
    user.Press("ctrl+v");
    EXPECT_TRUE(user.WaitForEvent("text Hello World"));
    const QRect ink = InkIn(user.See(), {26, 94, 60, 24}); // the caret is after the last word
    EXPECT_GT(ink.top(), 94) << "nothing is cut";
    EXPECT_LT(ink.bottom(), 117);
    EXPECT_GT(ink.width(), 40);
}

void UseMenu(DemoUser& user)
{
    user.Click(MenuButton);
    EXPECT_TRUE(user.WaitForEvent("menu open"));
    for (const char* const key : {"Down", "Down", "Return"})
        user.Press(key);
    EXPECT_TRUE(user.WaitForEvent("chosen Copy"));
    user.Click(MenuButton);
    EXPECT_TRUE(user.WaitForEvent("menu open"));
    user.Press("Escape");
    EXPECT_TRUE(user.WaitForEvent("menu closed by Escape"));
    user.Click(MenuButton);
    EXPECT_TRUE(user.WaitForEvent("menu open"));
    user.Click(EmptyPlace);
    EXPECT_TRUE(user.WaitForEvent("menu closed by a click outside"));
}

void UseQuestion(DemoUser& user)
{
    user.Click(QuestionButton);
    EXPECT_TRUE(user.WaitForEvent("question open"));
    user.Click(MenuButton);
    EXPECT_TRUE(user.WaitForEvent("the page is covered"));
    const QImage screen = user.See();
    EXPECT_EQ(screen.pixelColor(232, 190), Accent);
    EXPECT_EQ(screen.pixelColor(240, 200), QColor(Qt::white));
    EXPECT_LT(screen.pixelColor(EmptyPlace).red(), 160);
    user.Press("Return");
    EXPECT_TRUE(user.WaitForEvent("answered yes"));
}

} // namespace

void UsePage(DemoUser& user)
{
    ExpectPage(user.See());
    UseText(user);
    UseMenu(user);
    UseQuestion(user);
    user.TurnWheelDown({600, 330});
    EXPECT_TRUE(user.WaitForEvent("scrolled to 72"));
    user.Click({170, 293});
    EXPECT_TRUE(user.WaitForEvent("link clicked"));
    user.Click({40, 390});
    user.Press("Up");
    EXPECT_TRUE(user.WaitForEvent("date 01.02.2024"));
    user.Drag({400, 20}, {430, 35}); // the header moves the window
    ExpectPage(user.See());
}
