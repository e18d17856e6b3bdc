#pragma once
// A date format ("dd.MM.yyyy HH:mm"), parsed into fields that can be edited separately.
//
// d, dd day, ddd, dddd weekday; M, MM month, MMM, MMMM its name; yy, yyyy year; h, hh hour to 12, H, HH to 24; m, mm
// minute; s, ss second; t, tt AM/PM. Text in 'quotes' and all other characters are literal.

#include <QDateTime>
#include <QString>

#include <vector>

namespace QtLayer {

class DatePicture {
public:
    static constexpr int FirstYear = 1601;
    static constexpr int LastYear = 9999;

    explicit DatePicture(const QString& picture);

    enum class Kind { Text, Weekday, Day, Month, Year, Hour, Minute, Second, HalfDay };
    struct Part {
        Kind kind;
        QString pattern; // the format letters, or the literal text

        bool IsField() const { return kind != Kind::Text && kind != Kind::Weekday; }
        bool TakesDigits() const { return IsField() && kind != Kind::HalfDay; }
    };
    const std::vector<Part>& Parts() const { return m_parts; }

    static QString Show(const Part& part, const QDateTime& value);
    QString Show(const QDateTime& value) const;

    // Steps the field up or down. It wraps around without carrying into other fields.
    static QDateTime Step(const Part& part, const QDateTime& value, int step);
    // Returns an invalid value if the number is out of range for the field.
    static QDateTime Set(const Part& part, const QDateTime& value, int number);

private:
    std::vector<Part> m_parts;
};

} // namespace QtLayer
