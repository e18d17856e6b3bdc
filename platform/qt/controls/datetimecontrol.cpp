// "SysDateTimePick32": a date or a time that is changed field by field, with the arrow keys, digits, the wheel or the
// two buttons at its end.

#include "platform/messages.h"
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

// A tick or an arrowhead.
void DrawMark(QPainter& painter, const QPolygonF& points, const QColor& color)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(points);
    painter.restore();
}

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

    DatePicture m_picture;
    QDateTime m_value;
    QDateTime m_first; // invalid: no limit
    QDateTime m_last;
    bool m_ticked = true;
    size_t m_field = 0; // the part that the user is changing
    int m_typed = 0;    // the digits typed so far
    int m_digits = 0;
    bool m_focused = false;
};

LRESULT DateTimeControl::Handle(UINT message, WPARAM wParam, LPARAM lParam)
{
    switch (message) {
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
        if (wParam >= '0' && wParam <= '9')
            TypeDigit(int(wParam - '0'));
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
    if (m_first.isValid() && m_value < m_first)
        m_value = m_first;
    if (m_last.isValid() && m_value > m_last)
        m_value = m_last;
    PublishText();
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
    if (Field() && m_ticked)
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
        StepField(point.y() <= buttons.center().y() ? 1 : -1);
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
    for (const PartPlace& place : PlaceParts()) {
        const bool chosen = m_focused && m_ticked && Field() && place.index == m_field;
        if (chosen)
            painter.fillRect(place.area, ToQColor(GetSysColor(COLOR_HIGHLIGHT)));
        painter.setPen(!m_ticked ? ToQColor(GetSysColor(COLOR_GRAYTEXT))
                       : chosen  ? ToQColor(GetSysColor(COLOR_HIGHLIGHTTEXT))
                                 : textColor);
        DrawLine(painter, *Font(), place.area.topLeft(),
                 MeasureLine(Font()->GetFace(), DatePicture::Show(m_picture.Parts()[place.index], m_value)));
    }
    PaintButtons(painter, Buttons());
    painter.restore();
}

void DateTimeControl::PaintButtons(QPainter& painter, const QRect& area) const
{
    const double x = area.x() + area.width() / 2.0;
    for (const int direction : {-1, 1}) {
        const double y = area.y() + area.height() / 2.0 + direction * area.height() / 5.0;
        DrawMark(painter, QPolygonF{{x - 4, y - direction * 2}, {x, y + direction * 2}, {x + 4, y - direction * 2}},
                 ToQColor(GetSysColor(COLOR_GRAYTEXT)));
    }
}

const bool registered = SystemControls::Register<DateTimeControl>(L"SysDateTimePick32", CS_DBLCLKS, IDC_ARROW);

} // namespace

} // namespace QtLayer
