#pragma once
// The picture by which a date is shown ("dd.MM.yyyy HH:mm"), taken apart into fields that can be changed one by one.
//
// d, dd day, ddd, dddd weekday; M, MM month, MMM, MMMM its name; yy, yyyy year; h, hh hour to 12, H, HH to 24; m, mm
// minute; s, ss second; t, tt half of the day. Text in 'quotes' and all other characters stand for themselves.

#include <QDateTime>
#include <QString>

#include <vector>

namespace QtLayer {

class DatePicture {
public:
    explicit DatePicture(const QString& picture);

    enum class Kind { Text, Weekday, Day, Month, Year, Hour, Minute, Second, HalfDay };
    struct Part {
        Kind kind;
        QString pattern; // the letters of the picture, or the text

        bool IsField() const { return kind != Kind::Text && kind != Kind::Weekday; }
        bool TakesDigits() const { return IsField() && kind != Kind::HalfDay; }
    };
    const std::vector<Part>& Parts() const { return m_parts; }

    static QString Show(const Part& part, const QDateTime& value);
    QString Show(const QDateTime& value) const;

    // One step up or down; the field starts again at its end and leaves the others alone.
    static QDateTime Step(const Part& part, const QDateTime& value, int step);
    // Invalid when the field cannot have that number.
    static QDateTime Set(const Part& part, const QDateTime& value, int number);

private:
    std::vector<Part> m_parts;
};

} // namespace QtLayer
