// "SysDateTimePick32": a date or a time that is changed field by field, with the arrow keys, digits or the wheel. The
// button at its end, F4 and Alt+Down open a calendar; with DTS_UPDOWN there are two step buttons instead.

#include "platform/messages.h"
#include "platform/qt/controls/calendar.h"
#include "platform/qt/controls/datepicture.h"
#include "platform/qt/controls/systemcontrol.h"
#include "platform/qt/pixelgrid.h"
#include "platform/qt/textlayout.h"

#include <QLocale>

#include <algorithm>

namespace QtLayer {

namespace {

constexpr int Padding = 6;
constexpr int CheckBoxSize = 13;
constexpr int ButtonWidth = 20;

SYSTEMTIME ToSystemTime(const QDateTime& value)
{
    const QDate date = value.date();
    const QTime time = value.time();
    return {WORD(date.year()), WORD(date.month()),  WORD(date.dayOfWeek() % 7), WORD(date.day()),
            WORD(time.hour()), WORD(time.minute()), WORD(time.second()),        WORD(time.msec())};
}

// Invalid for a time that does not exist.
QDateTime FromSystemTime(const SYSTEMTIME& time)
{
    return QDateTime(QDate(time.wYear, time.wMonth, time.wDay),
                     QTime(time.wHour, time.wMinute, time.wSecond, time.wMilliseconds), Qt::UTC);
}

QString UsualPicture(DWORD style)
{
    const QLocale locale;
    if ((style & DTS_TIMEFORMAT) == DTS_TIMEFORMAT)
        return locale.timeFormat(QLocale::ShortFormat).contains('a', Qt::CaseInsensitive) ? "h:mm:ss tt" : "HH:mm:ss";
    if ((style & DTS_SHORTDATECENTURYFORMAT) == DTS_LONGDATEFORMAT)
        return locale.dateFormat(QLocale::LongFormat);
    const QString picture = locale.dateFormat(QLocale::ShortFormat);
    return picture.contains("yyyy") ? picture : QString(picture).replace("yy", "yyyy");
}

class DateTimeControl final : public SystemControl {
public:
    explicit DateTimeControl(HWND window)
        : SystemControl(window)
        , m_picture(UsualPicture(Style()))
        , m_value(QDateTime::currentDateTime())
    {
        m_value.setTimeSpec(Qt::UTC); // local time values, treated as having no zone
        PublishText();
    }

    LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    struct PartPlace {
        size_t index;
        QRect area;
    };

    void Paint(HDC context) override;
    void PaintButtons(QPainter& painter, const QRect& area) const;
    std::vector<PartPlace> PlaceParts() const;
    QRect CheckBox() const;
    QRect Buttons() const;

    LRESULT SetTime(WPARAM kind, const SYSTEMTIME* time);
    void SetRange(WPARAM sides, const SYSTEMTIME* limits);
    QDateTime Limited(QDateTime value) const;
    bool IsInRange(const QDateTime& value) const;

    void PublishText();
    void ChangeByUser(const QDateTime& value);
    void Tick(bool ticked);
    void HandleKey(int key);
    void HandleClick(QPoint point);
    void TypeDigit(int digit);
    void MoveField(int direction);
    void StepField(int step);
    const DatePicture::Part* Field() const;

    void OpenCalendar();
    void CloseCalendar();
    bool OfferToCalendar(UINT message, WPARAM wParam, LPARAM lParam);

    DatePicture m_picture;
    QDateTime m_value;
    QDateTime m_first; // invalid: no limit
    QDateTime m_last;
    bool m_ticked = true;
    size_t m_field = 0; // the part that the user is changing
    int m_typed = 0;    // the digits typed so far
    int m_digits = 0;
    bool m_focused = false;
    std::shared_ptr<Calendar> m_calendar; // while it is open
};

LRESULT DateTimeControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (m_calendar && OfferToCalendar(message, wParam, lParam))
        return 0;
    if (!(Style() & DTS_UPDOWN) && Calendar::IsToggleKey(message, wParam)) {
        OpenCalendar();
        return 0;
    }
    switch (message) {
    case DTM_GETMONTHCAL:
        return reinterpret_cast<LRESULT>(m_calendar ? m_calendar->Window() : nullptr);
    case DTM_GETSYSTEMTIME:
        if (!m_ticked)
            return GDT_NONE;
        *reinterpret_cast<SYSTEMTIME*>(lParam) = ToSystemTime(m_value);
        return GDT_VALID;
    case DTM_SETSYSTEMTIME:
        return SetTime(wParam, reinterpret_cast<const SYSTEMTIME*>(lParam));
    case DTM_SETRANGE:
        SetRange(wParam, reinterpret_cast<const SYSTEMTIME*>(lParam));
        return TRUE;
    case DTM_SETFORMATW: {
        const auto* const picture = reinterpret_cast<const wchar_t*>(lParam);
        m_picture = DatePicture(picture ? QString::fromWCharArray(picture) : UsualPicture(Style()));
        m_field = 0;
        PublishText();
        return TRUE;
    }
    case WM_SETTEXT:
        return FALSE; // the text always shows the date
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        m_focused = message == WM_SETFOCUS;
        m_digits = 0;
        if (!Field())
            MoveField(1);
        Repaint();
        return 0;
    case WM_KEYDOWN:
        HandleKey(int(wParam));
        return 0;
    case WM_CHAR:
        if (const int digit = QChar::digitValue(char32_t(wParam)); digit >= 0) // of any script
            TypeDigit(digit);
        else if (m_digits > 0 && (wParam == ' ' || QChar::isPunct(char32_t(wParam))))
            MoveField(1); // the separator after a field that is not full
        return 0;
    case WM_MOUSEWHEEL:
        StepField(int16_t(HIWORD(wParam)) / WHEEL_DELTA);
        return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK: {
        const HWND window = Window();
        SetFocus(window);
        if (IsWindow(window))
            HandleClick({GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)});
        return 0;
    }
    case WM_SIZE:
    case WM_ENABLE:
        Repaint();
        return 0;
    default:
        return SystemControl::Handle(message, wParam, lParam);
    }
}

LRESULT DateTimeControl::SetTime(WPARAM kind, const SYSTEMTIME* time)
{
    if (kind == GDT_NONE) {
        if (!(Style() & DTS_SHOWNONE))
            return FALSE;
        m_ticked = false;
    } else {
        const QDateTime value = time ? FromSystemTime(*time) : QDateTime();
        if (!value.isValid() || !IsInRange(value))
            return FALSE;
        m_value = value;
        m_ticked = true;
    }
    PublishText();
    return TRUE;
}

void DateTimeControl::SetRange(WPARAM sides, const SYSTEMTIME* limits)
{
    if (!limits)
        return;
    if (sides & GDTR_MIN)
        m_first = FromSystemTime(limits[0]);
    if (sides & GDTR_MAX)
        m_last = FromSystemTime(limits[1]);
    m_value = Limited(m_value);
    PublishText();
}

QDateTime DateTimeControl::Limited(QDateTime value) const
{
    if (m_first.isValid())
        value = std::max(value, m_first);
    return m_last.isValid() ? std::min(value, m_last) : value;
}

bool DateTimeControl::IsInRange(const QDateTime& value) const
{
    return (!m_first.isValid() || value >= m_first) && (!m_last.isValid() || value <= m_last);
}

void DateTimeControl::PublishText()
{
    const std::wstring text = m_picture.Show(m_value).toStdWString();
    DefWindowProcW(Window(), WM_SETTEXT, 0, reinterpret_cast<LPARAM>(text.c_str()));
    Repaint();
}

void DateTimeControl::ChangeByUser(const QDateTime& value)
{
    if (!value.isValid() || !IsInRange(value) || (value == m_value && m_ticked))
        return;
    m_value = value;
    Tick(true);
}

void DateTimeControl::Tick(bool ticked)
{
    m_ticked = ticked;
    PublishText();
    NMDATETIMECHANGE change{{}, DWORD(ticked ? GDT_VALID : GDT_NONE), ticked ? ToSystemTime(m_value) : SYSTEMTIME{}};
    SendNotification(change.nmhdr, DTN_DATETIMECHANGE);
}

const DatePicture::Part* DateTimeControl::Field() const
{
    const auto& parts = m_picture.Parts();
    return m_field < parts.size() && parts[m_field].IsField() ? &parts[m_field] : nullptr;
}

void DateTimeControl::MoveField(int direction)
{
    const auto& parts = m_picture.Parts();
    m_digits = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
        m_field = (m_field + parts.size() + size_t(direction)) % parts.size();
        if (Field())
            break;
    }
    Repaint();
}

void DateTimeControl::StepField(int step)
{
    m_digits = 0;
    if (Field() && m_ticked && step != 0)
        ChangeByUser(DatePicture::Step(*Field(), m_value, step));
}

void DateTimeControl::HandleKey(int key)
{
    switch (key) {
    case VK_LEFT:
        MoveField(-1);
        return;
    case VK_RIGHT:
        MoveField(1);
        return;
    case VK_UP:
        StepField(1);
        return;
    case VK_DOWN:
        StepField(-1);
        return;
    case VK_SPACE:
        if (Style() & DTS_SHOWNONE)
            Tick(!m_ticked);
        return;
    default:
        return;
    }
}

// Accumulates digits until the field is full. A partly typed year is not applied yet.
void DateTimeControl::TypeDigit(int digit)
{
    if (!Field() || !Field()->TakesDigits() || !m_ticked)
        return;
    m_typed = m_digits == 0 ? digit : m_typed * 10 + digit;
    ++m_digits;
    const int width = Field()->kind == DatePicture::Kind::Year && Field()->pattern.size() > 2 ? 4 : 2;
    const bool full = m_digits == width;
    if (width == 4 && !full)
        return;
    const int typed = std::exchange(m_digits, full ? 0 : m_digits);
    const HWND window = Window();
    ChangeByUser(DatePicture::Set(*Field(), m_value, m_typed));
    if (IsWindow(window) && typed != m_digits)
        MoveField(1);
}

void DateTimeControl::OpenCalendar()
{
    const Calendar::Dates dates{m_value.date(),
                                m_first.isValid() ? m_first.date() : QDate(DatePicture::FirstYear, 1, 1),
                                m_last.isValid() ? m_last.date() : QDate(DatePicture::LastYear, 12, 31)};
    m_calendar = Calendar::Open(Window(), dates, Style() & DTS_RIGHTALIGN);
    if (m_calendar)
        SetCapture(Window());
    Repaint();
}

void DateTimeControl::CloseCalendar()
{
    DestroyWindow(std::exchange(m_calendar, nullptr)->Window());
    if (GetCapture() == Window())
        ReleaseCapture();
    Repaint();
}

// Returns whether the open calendar has consumed the message.
bool DateTimeControl::OfferToCalendar(UINT message, WPARAM wParam, LPARAM lParam)
{
    const Calendar::Outcome outcome = m_calendar->HandleInput(Window(), message, wParam, lParam);
    const QDateTime marked(m_calendar->Marked(), m_value.time(), Qt::UTC);
    const bool interrupted =
        message == WM_CAPTURECHANGED || message == WM_KILLFOCUS || message == WM_DESTROY || message == DTM_SETRANGE;
    if (interrupted || outcome == Calendar::Outcome::Cancelled || outcome == Calendar::Outcome::Chosen)
        CloseCalendar();
    if (outcome == Calendar::Outcome::Chosen)
        ChangeByUser(Limited(marked)); // a limit on that date may exclude the time of day
    return outcome != Calendar::Outcome::Ignored;
}

QRect DateTimeControl::CheckBox() const
{
    const QRect client = ClientArea();
    return Style() & DTS_SHOWNONE ? QRect(Padding, (client.height() - CheckBoxSize) / 2, CheckBoxSize, CheckBoxSize)
                                  : QRect();
}

QRect DateTimeControl::Buttons() const
{
    const QRect client = ClientArea();
    return client.adjusted(client.width() - ButtonWidth, 1, -1, -1);
}

std::vector<DateTimeControl::PartPlace> DateTimeControl::PlaceParts() const
{
    const FontObject::Face& face = Font()->GetFace();
    const QRect client = ClientArea();
    int x = CheckBox().isNull() ? Padding : CheckBox().right() + 1 + Padding;
    std::vector<PartPlace> places;
    for (size_t i = 0; i < m_picture.Parts().size(); ++i) {
        const int width = MeasureLine(face, DatePicture::Show(m_picture.Parts()[i], m_value)).width;
        places.push_back({i, QRect(x, (client.height() - face.lineHeight) / 2, width, face.lineHeight)});
        x += width;
    }
    return places;
}

void DateTimeControl::HandleClick(QPoint point)
{
    if (CheckBox().contains(point)) {
        Tick(!m_ticked);
        return;
    }
    const QRect buttons = Buttons();
    if (buttons.contains(point)) {
        if (Style() & DTS_UPDOWN)
            StepField(point.y() <= buttons.center().y() ? 1 : -1);
        else
            OpenCalendar();
        return;
    }
    for (const PartPlace& place : PlaceParts()) {
        if (place.area.contains(point) && m_picture.Parts()[place.index].IsField())
            m_field = place.index;
    }
    m_digits = 0;
    Repaint();
}

void DateTimeControl::Paint(HDC context)
{
    const QColor textColor = PaintBackground(context, WM_CTLCOLOREDIT);
    const DrawingContextPtr drawing = FindContext(context);
    if (!drawing)
        return;
    QPainter& painter = drawing->Painter();
    painter.save();
    const QColor frame = ToQColor(GetSysColor(COLOR_WINDOWFRAME));
    FillFrame(painter, ClientArea(), 1, frame);
    if (const QRect box = CheckBox(); !box.isNull()) {
        FillFrame(painter, box, 1, frame);
        if (m_ticked)
            DrawMark(painter, QPolygonF{{3, 6.5}, {5.5, 9}, {10, 4}}.translated(box.topLeft()), textColor);
    }
    PaintButtons(painter, Buttons());
    painter.setClipRect(ClientArea().adjusted(1, 1, -ButtonWidth, -1), Qt::IntersectClip);
    for (const PartPlace& place : PlaceParts()) {
        const bool chosen = m_focused && !m_calendar && m_ticked && Field() && place.index == m_field;
        if (chosen)
            painter.fillRect(place.area, ToQColor(GetSysColor(COLOR_HIGHLIGHT)));
        painter.setPen(!m_ticked ? ToQColor(GetSysColor(COLOR_GRAYTEXT))
                       : chosen  ? ToQColor(GetSysColor(COLOR_HIGHLIGHTTEXT))
                                 : textColor);
        DrawLine(painter, *Font(), place.area.topLeft(),
                 MeasureLine(Font()->GetFace(), DatePicture::Show(m_picture.Parts()[place.index], m_value)));
    }
    painter.restore();
}

void DateTimeControl::PaintButtons(QPainter& painter, const QRect& area) const
{
    const auto drawArrow = [&](double direction, double shift) {
        const QPolygonF head{{-4, -2 * direction}, {0, 2 * direction}, {4, -2 * direction}};
        DrawMark(painter, head.translated(QRectF(area).center() + QPointF(0, direction * shift)),
                 ToQColor(GetSysColor(COLOR_GRAYTEXT)));
    };
    if (Style() & DTS_UPDOWN) {
        drawArrow(-1, area.height() / 5.0);
        drawArrow(1, area.height() / 5.0);
    } else {
        drawArrow(m_calendar ? -1 : 1, 0);
    }
}

const bool registered = SystemControls::Register<DateTimeControl>(L"SysDateTimePick32", CS_DBLCLKS, IDC_ARROW);

} // namespace

} // namespace QtLayer
