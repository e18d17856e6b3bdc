#pragma once
// The drop-down calendar of a date picker: one month, in a popup that never takes the focus. The picker captures the
// mouse while the calendar is open, and passes its input on:
//
//     m_calendar = Calendar::Open(picker, {value, first, last}, alignRight);
//     if (m_calendar->HandleInput(picker, message, wParam, lParam) == Calendar::Outcome::Chosen)
//         Use(m_calendar->Marked());
//
// The arrow keys move by days and weeks, Page Up and Page Down by months (with Ctrl by years), Home and End to the ends
// of the month.

#include "platform/qt/controls/systemcontrol.h"

#include <QDate>

#include <optional>

namespace QtLayer {

class Calendar final : public SystemControl {
public:
    struct Dates {
        QDate marked;
        QDate first; // the limits of what can be chosen
        QDate last;
    };

    enum class Outcome { Ignored, Handled, Cancelled, Chosen };

    using SystemControl::SystemControl;
    using SystemControl::Window;

    // Shows a calendar below the picker, or above it where there is no room. Returns null on failure.
    static std::shared_ptr<Calendar> Open(HWND picker, const Dates& dates, bool alignRight);

    static bool IsToggleKey(UINT message, WPARAM key); // F4, Alt+Down and Alt+Up open and close a calendar

    // Takes a message of the picker. After Cancelled and Chosen the caller destroys the calendar's window.
    Outcome HandleInput(HWND picker, UINT message, WPARAM wParam, LPARAM lParam);
    QDate Marked() const { return m_dates.marked; }

private:
    // What the user can click: a date, or an arrow that turns the page.
    struct Button {
        enum class Kind { Day, Today, Arrow } kind;
        QRect area;
        QDate date; // for an arrow, the date to which it leads
        int months = 0;
    };

    std::vector<Button> Buttons() const;
    std::optional<Button> ButtonAt(QPoint point) const; // an enabled one
    bool IsEnabled(const Button& button) const;
    QDate Limited(QDate date) const;
    void Mark(QDate date);

    Outcome PressKey(int key);
    Outcome HandleMouse(UINT message, QPoint point);

    void Paint(HDC context) override;
    void PaintHeader(QPainter& painter) const;
    void PaintButton(QPainter& painter, const Button& button) const;

    Dates m_dates;
    QRect m_hovered; // the area of the button under the pointer
};

} // namespace QtLayer
