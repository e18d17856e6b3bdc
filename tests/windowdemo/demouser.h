#pragma once
// Somebody who uses the demonstration: with a real mouse and keyboard on a screen of its own, or with the toolkit's
// events where there is no screen.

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

    // Waits until the demonstration has told this, and passes over what it told before. False when it does not come.
    virtual bool Hears(const std::string& event) = 0;
    virtual QImage See() = 0; // the demonstration's window as it is on the screen
};

// Tries everything on the page.
void UsePage(DemoUser& user);
