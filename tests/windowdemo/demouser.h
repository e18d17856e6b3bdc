#pragma once
// A simulated user of the demonstration: with real mouse and keyboard input on a virtual screen, or with toolkit events
// where there is no display.

#include <QImage>
#include <QPoint>

#include <string>

class DemoUser {
public:
    virtual ~DemoUser() = default;

    // Points count from the corner of the demonstration's window.
    virtual void Click(QPoint point) = 0;
    virtual void Drag(QPoint from, QPoint to) = 0;
    virtual void TurnWheelDown(QPoint point) = 0;
    virtual void Type(const QString& text) = 0;
    virtual void Press(const std::string& keys) = 0; // "Return", "ctrl+v"

    // Waits until the demonstration reports this event, skipping earlier ones. Returns false on time-out.
    virtual bool WaitForEvent(const std::string& event) = 0;
    virtual QImage See() = 0; // the demonstration's window as it is on the screen
};

// Tries everything on the page.
void UsePage(DemoUser& user);
