// The demonstration without a screen, in this process, used with the toolkit's events.

#include "demouser.h"
#include "demowindow.h"
#include "look.h"
#include "platform/text.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QKeySequence>
#include <QMouseEvent>
#include <QWheelEvent>
#include <QWidget>

#include <algorithm>
#include <deque>

namespace {

// Must be set before the QApplication is created.
[[maybe_unused]] const bool offScreen =
    qputenv("QT_QPA_PLATFORM", "offscreen") && qputenv("QT_SCALE_FACTOR", qgetenv("SCREEN_SCALE"));

class EventUser : public DemoUser {
public:
    EventUser()
    {
        SetListener([this](const std::wstring& event) { m_events.push_back(Utf8FromWide(event)); });
        m_open = m_window.Open();
        Run();
    }
    ~EventUser() override { SetListener(nullptr); }

    void Click(QPoint point) override
    {
        Mouse(QEvent::MouseMove, point, Qt::NoButton, Qt::NoButton);
        Mouse(QEvent::MouseButtonPress, point, Qt::LeftButton, Qt::LeftButton);
        Mouse(QEvent::MouseButtonRelease, point, Qt::LeftButton, Qt::NoButton);
        Run();
    }
    void Drag(QPoint from, QPoint to) override
    {
        Mouse(QEvent::MouseButtonPress, from, Qt::LeftButton, Qt::LeftButton);
        Mouse(QEvent::MouseMove, to, Qt::NoButton, Qt::LeftButton);
        Mouse(QEvent::MouseButtonRelease, to, Qt::LeftButton, Qt::NoButton);
        Run();
    }
    void TurnWheelDown(QPoint point) override
    {
        QWheelEvent event(point, Screen().mapToGlobal(point), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                          Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&Screen(), &event);
        Run();
    }
    void Type(const QString& text) override
    {
        for (const QChar character : text)
            Key(Qt::Key_unknown, Qt::NoModifier, character);
    }
    void Press(const std::string& keys) override
    {
        const QKeyCombination key = QKeySequence(QString::fromStdString(keys))[0];
        Key(key.key(), key.keyboardModifiers(), {});
    }

    bool WaitForEvent(const std::string& event) override
    {
        const auto found = std::ranges::find(m_events, event);
        const bool reported = found != m_events.end();
        m_events.erase(m_events.begin(), reported ? found + 1 : found);
        return reported;
    }
    // Scale to logical pixels, for high-DPI screens.
    QImage See() override { return Screen().grab().toImage().scaled(Screen().size()); }

    bool IsOpen() const { return m_open; }

private:
    // The widget of the demonstration's window; popups have others.
    static QWidget& Screen()
    {
        const QWidgetList all = QApplication::topLevelWidgets();
        return **std::ranges::find_if(all, [](QWidget* widget) { return widget->width() == DemoWindow::Width; });
    }

    void Mouse(QEvent::Type type, QPoint point, Qt::MouseButton button, Qt::MouseButtons held)
    {
        QMouseEvent event(type, point, Screen().mapToGlobal(point), button, held, Qt::NoModifier);
        QCoreApplication::sendEvent(&Screen(), &event);
    }
    void Key(int key, Qt::KeyboardModifiers held, const QString& text)
    {
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, held, text);
            QCoreApplication::sendEvent(&Screen(), &event);
        }
        Run();
    }
    void Run()
    {
        MSG message;
        while (PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE) && m_loop.RunOnce(message)) {
        }
    }

    std::deque<std::string> m_events;
    CMessageLoop m_loop;
    DemoWindow m_window{m_loop};
    bool m_open = false;
};

TEST(WindowDemo, WorksOffScreen)
{
    EventUser user;
    ASSERT_TRUE(user.IsOpen());
    UsePage(user);
}

} // namespace
