#pragma once
// Character widths, measured once for each font. Adding them up is some fifty times faster than shaping a text.
//
// The sum is exact for ASCII. Other characters count without kerning, and joined letters count as separate ones, so a
// shaped text may be narrower than its sum.

#include <QFontMetricsF>

#include <array>
#include <map>
#include <unordered_map>
#include <vector>

namespace QtLayer {

class FontWidths {
public:
    explicit FontWidths(const QFont& font) : m_metrics(font) {}

    const QFontMetricsF& Metrics() const { return m_metrics; }
    // The width that `character` adds after `previous`, which is 0 at the start of a text.
    double Advance(char32_t previous, char32_t character);

private:
    static constexpr char32_t AsciiCount = 128;

    double Measure(std::u32string_view text) const;

    QFontMetricsF m_metrics;
    std::array<std::vector<float>, AsciiCount> m_asciiPairs; // by previous character; a row is made when first used
    std::unordered_map<char32_t, float> m_others;
};

using FontWidthCache = std::map<QFont, FontWidths>;

} // namespace QtLayer
