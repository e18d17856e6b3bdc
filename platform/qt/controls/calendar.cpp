#include "platform/qt/controls/calendar.h"

#include "platform/messages.h"
#include "platform/qt/pixelgrid.h"
#include "platform/qt/textlayout.h"

#include <QLocale>

#include <algorithm>

namespace QtLayer {

namespace {

constexpr wchar_t ClassName[] = L"DropDownCalendar";
constexpr int DaysInWeek = 7;
constexpr int MonthsInYear = 12;

// The calendar is a grid with a column for each weekday.
constexpr int TitleRow = 0;
constexpr int WeekdayRow = 1;
constexpr int FirstWeekRow = 2;
constexpr int Weeks = 6;
constexpr int TodayRow = FirstWeekRow + Weeks;
constexpr QSize CellSize(36, 28);
constexpr int Margin = 6;
constexpr QSize WindowSize(2 * Margin + DaysInWeek * CellSize.width(), 2 * Margin + (TodayRow + 1) * CellSize.height());

constexpr COLORREF HoverColor = RGB(222, 241, 255);
constexpr COLORREF DisabledColor = RGB(196, 203, 209);

QRect Cells(int row, int column, int columns = 1)
{
    return {Margin + column * CellSize.width(), Margin + row * CellSize.height(), columns * CellSize.width(),
            CellSize.height()};
}

QDate FirstOfMonth(QDate date)
{
    return {date.year(), date.month(), 1};
}

// The date in the first cell: the first day of the week in which the month begins.
QDate FirstShown(QDate date)
{
    const QDate first = FirstOfMonth(date);
    return first.addDays(-((first.dayOfWeek() - QLocale().firstDayOfWeek() + DaysInWeek) % DaysInWeek));
}

QColor SystemColor(int index)
{
    return ToQColor(GetSysColor(index));
}

void DrawCentered(QPainter& painter, const FontObject& font, const QRect& area, const QString& text,
                  const QColor& color)
{
    const TextLine line = MeasureLine(font.GetFace(), text);
    const QSize spare = area.size() - QSize(line.width, font.GetFace().lineHeight);
    painter.setPen(color);
    DrawLine(painter, font, area.topLeft() + QPoint(spare.width() / 2, spare.height() / 2), line);
}

// One arrowhead for a month, two for a year.
void DrawArrow(QPainter& painter, const QRect& area, int months, const QColor& color)
{
    const double reach = months > 0 ? 2 : -2;
    const QPolygonF head = QPolygonF{{-reach, -4}, {reach, 0}, {-reach, 4}}.translated(QRectF(area).center());
    if (std::abs(months) == 1) {
        DrawMark(painter, head, color);
        return;
    }
    for (const double shift : {-2.5, 2.5})
        DrawMark(painter, head.translated(shift, 0), color);
}

const bool registered = SystemControls::Register<Calendar>(ClassName, 0, IDC_ARROW);

} // namespace

std::shared_ptr<Calendar> Calendar::Open(HWND picker, const Dates& dates, bool alignRight)
{
    RECT pickerPlace{};
    GetWindowRect(picker, &pickerPlace);
    if (alignRight)
        pickerPlace.left = pickerPlace.right - WindowSize.width();
    const QPoint corner = PlaceBeside(ToQRect(pickerPlace), WindowSize);
    const HWND window =
        CreateWindowExW(WS_EX_TOOLWINDOW | WS_EX_NOACTIVATE, ClassName, nullptr, WS_POPUP, corner.x(), corner.y(),
                        WindowSize.width(), WindowSize.height(), picker, nullptr, nullptr, nullptr);
    auto calendar = std::dynamic_pointer_cast<Calendar>(SystemControls::Find(window));
    if (!calendar)
        return nullptr;
    calendar->m_dates = dates;
    SendMessageW(window, WM_SETFONT, WPARAM(SendMessageW(picker, WM_GETFONT, 0, 0)), FALSE);
    ShowWindow(window, SW_SHOWNA);
    return calendar;
}

// --- Dates and buttons

QDate Calendar::Limited(QDate date) const
{
    return std::min(std::max(date, m_dates.first), m_dates.last);
}

void Calendar::Mark(QDate date)
{
    m_dates.marked = Limited(date);
    Repaint();
}

std::vector<Calendar::Button> Calendar::Buttons() const
{
    std::vector<Button> buttons;
    for (const auto& [column, months] : {std::pair{0, -MonthsInYear}, {1, -1}, {5, 1}, {6, MonthsInYear}})
        buttons.push_back({Button::Kind::Arrow, Cells(TitleRow, column), Limited(Marked().addMonths(months)), months});
    const QDate first = FirstShown(Marked());
    for (int day = 0; day < Weeks * DaysInWeek; ++day)
        buttons.push_back(
            {Button::Kind::Day, Cells(FirstWeekRow + day / DaysInWeek, day % DaysInWeek), first.addDays(day)});
    buttons.push_back({Button::Kind::Today, Cells(TodayRow, 0, DaysInWeek), QDate::currentDate()});
    return buttons;
}

bool Calendar::IsEnabled(const Button& button) const
{
    if (button.kind == Button::Kind::Arrow)
        return FirstOfMonth(button.date) != FirstOfMonth(Marked());
    return button.date == Limited(button.date);
}

std::optional<Calendar::Button> Calendar::ButtonAt(QPoint point) const
{
    for (const Button& button : Buttons())
        if (button.area.contains(point) && IsEnabled(button))
            return button;
    return std::nullopt;
}

// --- Input

bool Calendar::IsToggleKey(UINT message, WPARAM key)
{
    return message == WM_SYSKEYDOWN ? key == VK_DOWN || key == VK_UP : message == WM_KEYDOWN && key == VK_F4;
}

Calendar::Outcome Calendar::HandleInput(HWND picker, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (IsToggleKey(message, wParam))
        return Outcome::Cancelled;
    switch (message) {
    case WM_KEYDOWN:
        return PressKey(int(wParam));
    case WM_CHAR:
        return Outcome::Handled;
    case WM_MOUSEWHEEL:
        Mark(Marked().addMonths(-int16_t(HIWORD(wParam)) / WHEEL_DELTA));
        return Outcome::Handled;
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_LBUTTONUP: {
        POINT point{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
        MapWindowPoints(picker, Window(), &point, 1);
        return HandleMouse(message, {point.x, point.y});
    }
    case WM_RBUTTONDOWN:
        return Outcome::Cancelled;
    default:
        return Outcome::Ignored;
    }
}

Calendar::Outcome Calendar::PressKey(int key)
{
    const int page = GetKeyState(VK_CONTROL) < 0 ? MonthsInYear : 1;
    if (key == VK_LEFT || key == VK_RIGHT)
        Mark(Marked().addDays(key == VK_LEFT ? -1 : 1));
    else if (key == VK_UP || key == VK_DOWN)
        Mark(Marked().addDays(key == VK_UP ? -DaysInWeek : DaysInWeek));
    else if (key == VK_PRIOR || key == VK_NEXT)
        Mark(Marked().addMonths(key == VK_PRIOR ? -page : page));
    else if (key == VK_HOME || key == VK_END)
        Mark(FirstOfMonth(Marked()).addDays(key == VK_HOME ? 0 : Marked().daysInMonth() - 1));
    else if (key == VK_RETURN || key == VK_SPACE)
        return Outcome::Chosen;
    return key == VK_ESCAPE ? Outcome::Cancelled : Outcome::Handled;
}

// An arrow acts on the press. A date is chosen on the release, which otherwise would reach the window below.
Calendar::Outcome Calendar::HandleMouse(UINT message, QPoint point)
{
    const std::optional<Button> button = ButtonAt(point);
    if (const QRect area = button ? button->area : QRect(); std::exchange(m_hovered, area) != area)
        Repaint();
    if (message == WM_MOUSEMOVE)
        return Outcome::Handled;
    const bool press = message != WM_LBUTTONUP;
    if (!button)
        return press && !ClientArea().contains(point) ? Outcome::Cancelled : Outcome::Handled;
    const bool arrow = button->kind == Button::Kind::Arrow;
    if (arrow != press)
        return Outcome::Handled;
    Mark(button->date);
    return arrow ? Outcome::Handled : Outcome::Chosen;
}

// --- Painting

void Calendar::Paint(HDC context)
{
    const DrawingContextPtr drawing = FindContext(context);
    if (!drawing)
        return;
    QPainter& painter = drawing->Painter();
    painter.fillRect(ClientArea(), SystemColor(COLOR_WINDOW));
    FillFrame(painter, ClientArea(), 1, SystemColor(COLOR_WINDOWFRAME));
    PaintHeader(painter);
    for (const Button& button : Buttons())
        PaintButton(painter, button);
}

void Calendar::PaintHeader(QPainter& painter) const
{
    const QLocale locale;
    const QString title = locale.standaloneMonthName(Marked().month()) + ' ' + locale.toString(Marked(), u"yyyy");
    DrawCentered(painter, *BoldFont(*Font()), Cells(TitleRow, 0, DaysInWeek), title, SystemColor(COLOR_WINDOWTEXT));
    const auto nameOfColumn = [&](int column, QLocale::FormatType format) {
        return locale.standaloneDayName(FirstShown(Marked()).addDays(column).dayOfWeek(), format);
    };
    QLocale::FormatType format = QLocale::ShortFormat;
    for (int column = 0; column < DaysInWeek; ++column) {
        if (MeasureLine(Font()->GetFace(), nameOfColumn(column, format)).width > CellSize.width())
            format = QLocale::NarrowFormat; // for all: the "short" names of some languages are long
    }
    for (int column = 0; column < DaysInWeek; ++column)
        DrawCentered(painter, *Font(), Cells(WeekdayRow, column), nameOfColumn(column, format),
                     SystemColor(COLOR_GRAYTEXT));
}

void Calendar::PaintButton(QPainter& painter, const Button& button) const
{
    const bool enabled = IsEnabled(button);
    const QRect face = button.area.adjusted(1, 1, -1, -1);
    if (enabled && button.area == m_hovered)
        painter.fillRect(face, ToQColor(HoverColor));
    const auto ink = [enabled](int index) { return enabled ? SystemColor(index) : ToQColor(DisabledColor); };

    if (button.kind == Button::Kind::Arrow) {
        DrawArrow(painter, face, button.months, ink(COLOR_GRAYTEXT));
    } else if (button.kind == Button::Kind::Today) {
        DrawCentered(painter, *Font(), face, "Today", ink(COLOR_HOTLIGHT));
    } else {
        const bool marked = button.date == Marked();
        if (marked)
            painter.fillRect(face, SystemColor(COLOR_HIGHLIGHT));
        else if (button.date == QDate::currentDate())
            FillFrame(painter, face, 1, ink(COLOR_HIGHLIGHT));
        const int plain = button.date.month() == Marked().month() ? COLOR_WINDOWTEXT : COLOR_WINDOWFRAME;
        DrawCentered(painter, *Font(), face, QLocale().toString(button.date, u"d"),
                     ink(marked ? COLOR_HIGHLIGHTTEXT : plain));
    }
}

} // namespace QtLayer
