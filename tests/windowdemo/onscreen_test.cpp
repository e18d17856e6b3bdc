// The demonstration on a screen with a window manager, used with mouse and keyboard.

#include "demouser.h"
#include "tests/support/virtualscreen.h"

#include <gtest/gtest.h>

#include <QDeadlineTimer>

#include <csignal>

namespace {

class ScreenUser : public DemoUser {
public:
    ScreenUser() : m_demo(m_screen.Start(WINDOW_DEMO)) {}
    ~ScreenUser() override
    {
        m_demo->kill();
        m_demo->waitForFinished();
    }

    void Click(QPoint point) override
    {
        MoveTo(point);
        m_screen.Control({"click", "1"});
    }
    void Drag(QPoint from, QPoint to) override
    {
        MoveTo(from);
        m_screen.Control({"mousedown", "1"});
        MoveTo((from + to) / 2);
        MoveTo(to);
        m_screen.Control({"mouseup", "1"});
        m_corner += to - from;
    }
    void TurnWheelDown(QPoint point) override
    {
        MoveTo(point);
        m_screen.Control({"click", "5"});
    }
    void Type(const QString& text) override { m_screen.Control({"type", text}); }
    void Press(const std::string& keys) override { m_screen.Control({"key", QString::fromStdString(keys)}); }

    bool WaitForEvent(const std::string& event) override
    {
        while (m_demo->canReadLine() || m_demo->waitForReadyRead(Patience))
            while (m_demo->canReadLine())
                if (m_demo->readLine().chopped(1) == QByteArray::fromStdString(event))
                    return true;
        return false;
    }
    // The last change may not have reached the screen yet.
    QImage See() override
    {
        QImage seen = Look();
        for (QImage before; before != seen; seen = Look()) {
            before = seen;
            m_demo->waitForFinished(150);
        }
        if (const QByteArray folder = qgetenv("SCREENSHOTS"); !folder.isEmpty())
            seen.save(QString("%1/screen%2.png").arg(QString(folder)).arg(++m_pictures));
        return seen;
    }

    // From the window of another program onto the demonstration's. It enters where nothing can be dropped.
    void DropFile(QPoint point)
    {
        const std::unique_ptr<QProcess> source = m_screen.Start(DRAG_SOURCE);
        m_screen.Control({"search", "--sync", "--onlyvisible", "--class", "dragsource"});
        m_screen.Control({"mousemove", "1130", "630", "mousedown", "1"});
        for (const QPoint step : {QPoint(850, 500), QPoint(700, 460), point, point + QPoint(2, 2)}) {
            MoveTo(step);
            See();
        }
        m_screen.Control({"mouseup", "1"});
        EXPECT_TRUE(WaitForEvent("dropped /tmp/a file.xml"));
        source->kill();
        source->waitForFinished();
    }

    // The tip of the password covers a part of its box, and goes while the button is held.
    void ClickThroughTip()
    {
        constexpr QPoint OnTip(330, 116);
        const QImage before = See();
        MoveTo({330, 95});
        const QDeadlineTimer deadline(Patience);
        while (Look().pixel(OnTip) == before.pixel(OnTip) && !deadline.hasExpired())
            m_demo->waitForFinished(50);
        EXPECT_FALSE(deadline.hasExpired()) << "no tip is shown";
        // At once: a tip that takes the mouse would go before the press.
        m_screen.Control({"mousemove_relative", "0", "21", "mousedown", "1"});
        See();
        m_screen.Control({"mouseup", "1"});
    }

    bool Ends() { return m_demo->waitForFinished(Patience) && m_demo->exitCode() == 0; }

private:
    void MoveTo(QPoint point)
    {
        const QPoint place = m_corner + point;
        m_screen.Control({"mousemove", QString::number(place.x()), QString::number(place.y())});
    }
    QImage Look() const { return m_screen.See({m_corner, QSize(864, 560)}); }

    VirtualScreen m_screen;
    std::unique_ptr<QProcess> m_demo;
    QPoint m_corner{80, 60};
    int m_pictures = 0;
};

// The X server must never be left without a client, even briefly.
TEST(WindowDemo, CanBeTheOnlyProgramOnAScreen)
{
    const VirtualScreen screen(VirtualScreen::Company::None);
    const std::unique_ptr<QProcess> demo = screen.Start(WINDOW_DEMO);
    EXPECT_TRUE(demo->waitForReadyRead(Patience)) << demo->readAllStandardError().toStdString();
    demo->kill();
    demo->waitForFinished();
}

TEST(WindowDemo, EndsAtOnceWhenItsScreenIsLost)
{
    auto screen = std::make_unique<VirtualScreen>(VirtualScreen::Company::None);
    const std::unique_ptr<QProcess> demo = screen->Start(WINDOW_DEMO);
    ASSERT_TRUE(demo->waitForReadyRead(Patience));
    kill(pid_t(demo->processId()), SIGPIPE); // what a write gets that is the first to find the screen gone
    screen.reset();
    demo->waitForFinished(Patience);
    EXPECT_EQ(demo->exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(demo->exitCode(), 255);
    EXPECT_TRUE(demo->readAllStandardError().contains("ERROR The display cannot be used"));
}

TEST(WindowDemo, WorksOnAScreen)
{
    ScreenUser user;
    ASSERT_TRUE(user.WaitForEvent("ready"));
    UsePage(user);

    user.DropFile({600, 330});
    user.ClickThroughTip(); // if the release were lost, the next click would be too

    // The desktop's folder dialog, while the page keeps running behind it.
    user.Click({298, 516});
    user.See();
    user.Press("Escape");
    EXPECT_TRUE(user.WaitForEvent("no folder"));
    user.Click({790, 516});
    EXPECT_TRUE(user.Ends());
}

} // namespace
