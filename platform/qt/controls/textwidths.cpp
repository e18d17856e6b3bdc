#include "platform/qt/controls/textwidths.h"

#include <algorithm>

namespace QtLayer {

namespace {

constexpr float Unmeasured = -1;

} // namespace

double FontWidths::Advance(char32_t previous, char32_t character)
{
    if (character >= AsciiCount) {
        float& width = m_others.try_emplace(character, Unmeasured).first->second;
        if (width == Unmeasured) // a combining mark that stands alone would be measured with a dotted circle
            width = QChar::category(character) == QChar::Mark_NonSpacing ? 0 : float(Measure({&character, 1}));
        return width;
    }
    if (previous >= AsciiCount)
        previous = 0;
    std::vector<float>& row = m_asciiPairs[previous];
    if (row.empty())
        row.assign(AsciiCount, Unmeasured);
    float& width = row[character];
    if (width == Unmeasured) {
        const char32_t pair[]{previous, character};
        const double added = previous ? Measure({pair, 2}) - Advance(0, previous) : Measure({&character, 1});
        width = float(std::max(added, 0.0));
    }
    return width;
}

double FontWidths::Measure(std::u32string_view text) const
{
    return m_metrics.horizontalAdvance(QString::fromUcs4(text.data(), qsizetype(text.size())));
}

} // namespace QtLayer
