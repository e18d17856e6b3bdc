#include "platform/qt/controls/textlinks.h"

#include "platform/qt/gdiobjects.h"

#include <QRegularExpression>

#include <algorithm>

namespace QtLayer {

namespace {

constexpr int LongestLink = 8000;

struct LinkPattern {
    WPARAM kinds;
    QRegularExpression expression;
};

// An address with a scheme comes first, because it may contain what looks like one of the others.
const std::vector<LinkPattern>& Patterns()
{
    // Punctuation at the end belongs to the sentence.
    static const QString rest = R"([^\s<>"]*[^\s<>".,;:!?)])";
    const auto compile = [](const QString& pattern) {
        return QRegularExpression(pattern, QRegularExpression::UseUnicodePropertiesOption);
    };
    static const std::vector<LinkPattern> patterns{
        {AURL_ENABLEURL | AURL_ENABLEEAURLS, compile(R"((?<![A-Za-z0-9_])(?:(?:https?|ftp|file)://|www\.))" + rest)},
        {AURL_ENABLEDRIVELETTERS, compile(R"(\b[A-Za-z]:\\)" + rest)},
        {AURL_ENABLEEMAILADDR, compile(R"((?<![\w.+-])[\w.+-]++@[\w-]+(?:\.[\w-]+)+\b)")},
        {AURL_ENABLETELNO, compile(R"((?:\btel:\+?|(?<![\w+])\+)[0-9](?:[ ().-]{0,2}[0-9]){5,14}\b)")},
    };
    return patterns;
}

bool IsEastAsian(QChar character)
{
    constexpr QChar::Script scripts[]{QChar::Script_Han, QChar::Script_Hiragana, QChar::Script_Katakana,
                                      QChar::Script_Hangul};
    constexpr char16_t firstSign = 0x3001; // the ideographic comma
    constexpr char16_t lastSign = 0x303F;
    return std::ranges::count(scripts, character.script()) != 0 ||
           (character.unicode() >= firstSign && character.unicode() <= lastSign);
}

// Latin, Greek and Cyrillic have letters that look alike, so a mixture can pass for another site's name.
bool HasMixedLabel(QStringView address)
{
    if (const qsizetype scheme = address.indexOf(u"://"); scheme >= 0)
        address = address.sliced(scheme + 3);
    QChar::Script label = QChar::Script_Unknown;
    for (const QChar character : address.left(address.indexOf(u'/'))) {
        const QChar::Script script = character.script();
        if (character == u'.' || character == u'@')
            label = QChar::Script_Unknown;
        if (script != QChar::Script_Latin && script != QChar::Script_Greek && script != QChar::Script_Cyrillic)
            continue;
        if (label != QChar::Script_Unknown && label != script)
            return true;
        label = script;
    }
    return false;
}

// The text that the patterns are matched against, with the same positions.
QString SearchedText(QStringView text, WPARAM kinds)
{
    QString searched = text.toString();
    for (QChar& character : searched) {
        // East Asian text has no blanks, so a link usually ends where that text goes on.
        if (character.unicode() > 0xFF && !(kinds & AURL_ENABLEEAURLS) && IsEastAsian(character))
            character = u'\n';
        else if (character.isSurrogate()) // an unpaired one would fail the whole search
            character = QChar::ReplacementCharacter;
    }
    return searched;
}

} // namespace

std::vector<TextRange> FindLinks(QStringView text, TextRange range, WPARAM kinds)
{
    std::vector<TextRange> links;
    if (kinds == 0)
        return links;
    const TextRange near = SurroundingsInParagraph(text, range, LongestLink);
    const QString searched = SearchedText(text.sliced(near.start, near.Length()), kinds);
    std::vector<TextRange> taken;
    for (const LinkPattern& pattern : Patterns()) {
        if (!(kinds & pattern.kinds))
            continue;
        for (const QRegularExpressionMatch& found : pattern.expression.globalMatch(searched)) {
            const TextRange link{near.start + int(found.capturedStart()), near.start + int(found.capturedEnd())};
            const auto overlaps = [link](TextRange other) { return other.start < link.end && link.start < other.end; };
            if (!overlaps(range) || std::ranges::any_of(taken, overlaps))
                continue;
            taken.push_back(link);
            if (link.Length() <= LongestLink && !(kinds & AURL_DISABLEMIXEDLGC && HasMixedLabel(found.capturedView())))
                links.push_back(link);
        }
    }
    return links;
}

void MakeLink(QTextCharFormat& format)
{
    format.setAnchor(true);
    format.setFontUnderline(true);
    format.setForeground(ToQColor(GetSysColor(COLOR_HOTLIGHT)));
}

} // namespace QtLayer
