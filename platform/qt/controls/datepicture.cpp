#include "platform/qt/controls/datepicture.h"

#include <QLocale>

#include <algorithm>

namespace QtLayer {

namespace {

using Kind = DatePicture::Kind;

Kind KindOf(QChar letter, int length)
{
    switch (letter.unicode()) {
    case 'd':
        return length > 2 ? Kind::Weekday : Kind::Day;
    case 'M':
        return Kind::Month;
    case 'y':
        return Kind::Year;
    case 'h':
    case 'H':
        return Kind::Hour;
    case 'm':
        return Kind::Minute;
    case 's':
        return Kind::Second;
    case 't':
        return Kind::HalfDay;
    default:
        return Kind::Text;
    }
}

struct Limits {
    int first;
    int last;
};

Limits LimitsOf(Kind kind, const QDate& date)
{
    switch (kind) {
    case Kind::Day:
        return {1, date.daysInMonth()};
    case Kind::Month:
        return {1, 12};
    case Kind::Year:
        return {DatePicture::FirstYear, DatePicture::LastYear};
    case Kind::Hour:
        return {0, 23};
    default:
        return {0, 59};
    }
}

int NumberOf(Kind kind, const QDateTime& value)
{
    switch (kind) {
    case Kind::Day:
        return value.date().day();
    case Kind::Month:
        return value.date().month();
    case Kind::Year:
        return value.date().year();
    case Kind::Hour:
        return value.time().hour();
    case Kind::Minute:
        return value.time().minute();
    default:
        return value.time().second();
    }
}

QDateTime WithNumber(Kind kind, QDateTime value, int number)
{
    const QDate date = value.date();
    const QTime time = value.time();
    const auto setDate = [&](int year, int month) {
        value.setDate(QDate(year, month, std::min(date.day(), QDate(year, month, 1).daysInMonth())));
    };
    if (kind == Kind::Year)
        setDate(number, date.month());
    else if (kind == Kind::Month)
        setDate(date.year(), number);
    else if (kind == Kind::Day)
        value.setDate(QDate(date.year(), date.month(), number));
    else if (kind == Kind::Hour)
        value.setTime(QTime(number, time.minute(), time.second()));
    else if (kind == Kind::Minute)
        value.setTime(QTime(time.hour(), number, time.second()));
    else
        value.setTime(QTime(time.hour(), time.minute(), number));
    return value;
}

} // namespace

DatePicture::DatePicture(const QString& picture)
{
    for (qsizetype i = 0; i < picture.size();) {
        const QChar letter = picture[i];
        if (letter == '\'') {
            const qsizetype end = picture.indexOf('\'', i + 1);
            const QString text = picture.mid(i + 1, end < 0 ? -1 : end - i - 1);
            m_parts.push_back({Kind::Text, text.isEmpty() ? QString('\'') : text});
            i = end < 0 ? picture.size() : end + 1;
            continue;
        }
        qsizetype end = i + 1;
        while (end < picture.size() && picture[end] == letter)
            ++end;
        m_parts.push_back({KindOf(letter, int(end - i)), picture.mid(i, end - i)});
        i = end;
    }
}

QString DatePicture::Show(const Part& part, const QDateTime& value)
{
    if (part.kind == Kind::Text)
        return part.pattern;
    if (part.kind == Kind::HalfDay) {
        const QLocale locale;
        const QString half = value.time().hour() < 12 ? locale.amText() : locale.pmText();
        return half.left(part.pattern.size());
    }
    if (part.kind == Kind::Hour && part.pattern.startsWith('h')) {
        const int hour = (value.time().hour() + 11) % 12 + 1;
        return QLocale().toString(QTime(hour, 0), part.pattern.toUpper());
    }
    return QLocale().toString(value, part.kind == Kind::Year && part.pattern.size() < 2 ? "yy" : part.pattern);
}

QString DatePicture::Show(const QDateTime& value) const
{
    QString text;
    for (const Part& part : m_parts)
        text += Show(part, value);
    return text;
}

QDateTime DatePicture::Step(const Part& part, const QDateTime& value, int step)
{
    if (part.kind == Kind::HalfDay)
        return WithNumber(Kind::Hour, value, (value.time().hour() + 12) % 24);
    const Limits limits = LimitsOf(part.kind, value.date());
    const int count = limits.last - limits.first + 1;
    const int moved = (NumberOf(part.kind, value) - limits.first + step % count + count) % count;
    return WithNumber(part.kind, value, limits.first + moved);
}

QDateTime DatePicture::Set(const Part& part, const QDateTime& value, int number)
{
    if (part.kind == Kind::Hour && part.pattern.startsWith('h') && number >= 1 && number <= 12)
        number = number % 12 + (value.time().hour() >= 12 ? 12 : 0);
    if (part.kind == Kind::Year && part.pattern.size() <= 2 && number < 100)
        number += value.date().year() / 100 * 100;
    const Limits limits = LimitsOf(part.kind, value.date());
    return number < limits.first || number > limits.last ? QDateTime() : WithNumber(part.kind, value, number);
}

} // namespace QtLayer
