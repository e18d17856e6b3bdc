#include "platform/qt/controls/rtfreader.h"

#include "platform/qt/controls/codepages.h"
#include "platform/qt/controls/textlinks.h"
#include "platform/qt/fonts.h"

#include <QRegularExpression>
#include <QTextCursor>

#include <cctype>
#include <charconv>
#include <map>
#include <optional>
#include <set>
#include <vector>

namespace QtLayer {

namespace {

// Sizes beyond these would overflow the layout of the text, or take very long to draw.
constexpr int LargestNumber = 0xFFFF;
constexpr int LargestFontPixels = 1000;

const std::map<std::string_view, char16_t> Symbols{
    {"tab", '\t'},      {"line", 0x2028},      {"emdash", 0x2014},
    {"endash", 0x2013}, {"bullet", 0x2022},    {"lquote", 0x2018},
    {"rquote", 0x2019}, {"ldblquote", 0x201C}, {"rdblquote", 0x201D},
    {"~", 0x00A0},      {"_", 0x2011},         {"{", '{'},
    {"}", '}'},         {"\\", '\\'},          {"cell", '\t'},
};

// Groups with text that is no part of the document's body.
const std::set<std::string_view> OtherTexts{
    "stylesheet", "info",    "pict",    "object",  "header",   "headerl", "headerr", "headerf",
    "footer",     "footerl", "footerr", "footerf", "footnote", "xe",      "tc",
};

enum class Destination { Text, FontTable, ColorTable, FieldInstruction, Nowhere };

// The state that a group inherits and restores at its end.
struct State {
    Destination destination = Destination::Text;
    QTextCharFormat character;
    int faceWeight = QFont::Normal; // some faces are light or heavy by themselves
    std::optional<int> font;        // by default that of \deff
    bool hidden = false;
    bool listNumber = false; // the text is the number of a list item, with a tab behind it
    QTextBlockFormat paragraph;
    int lineSpacing = 0;
    bool proportionalSpacing = false;
    int fallbackLength = 1; // characters after \u that are a fallback for older readers
};

// Returns the address in the instruction of a field: HYPERLINK "address" \o "tip". Empty for other fields, and for a
// link to another place in the document.
QString AddressOf(const QString& instruction)
{
    static const QRegularExpression pattern(R"--(^\s*HYPERLINK\s+(?|"([^"#][^"]*)"|([^\s"\\#]\S*)))--");
    return pattern.match(instruction).captured(1);
}

class Reader {
public:
    explicit Reader(std::string_view rtf, QTextDocument& document) : m_rest(rtf), m_cursor(&document) {}

    void Read()
    {
        while (!m_rest.empty()) {
            const char next = m_rest.front();
            m_rest.remove_prefix(1);
            if (next == '{')
                m_groups.push_back(m_state);
            else if (next == '}')
                EndGroup();
            else if (next == '\\')
                ReadControl();
            else if (next != '\r' && next != '\n')
                ReadPlain(next);
        }
        m_groups.empty() ? Flush() : EndText();
    }

private:
    void EndGroup()
    {
        if (m_groups.empty())
            return;
        m_groups.size() == 1 ? EndText() : Flush();
        m_state = std::move(m_groups.back());
        m_groups.pop_back();
    }

    void ReadControl()
    {
        if (m_rest.empty())
            return;
        if (!std::isalpha(uchar(m_rest.front()))) {
            const std::string_view symbol = m_rest.substr(0, 1);
            m_rest.remove_prefix(1);
            if (symbol == "'")
                ReadHexadecimal();
            else if (symbol == "*")
                m_state.destination = Destination::Nowhere;
            else
                Apply(symbol, std::nullopt);
            return;
        }
        size_t length = 0;
        while (length < m_rest.size() && std::isalpha(uchar(m_rest[length])))
            ++length;
        const std::string_view word = m_rest.substr(0, length);
        m_rest.remove_prefix(length);
        int number = 0;
        const auto [end, error] = std::from_chars(m_rest.data(), m_rest.data() + m_rest.size(), number);
        m_rest.remove_prefix(size_t(end - m_rest.data()));
        number = std::clamp(number, -LargestNumber, LargestNumber);
        if (!m_rest.empty() && m_rest.front() == ' ')
            m_rest.remove_prefix(1);
        Apply(word, error == std::errc() ? std::optional(number) : std::nullopt);
    }

    void ReadHexadecimal()
    {
        unsigned code = 0;
        const size_t digits = std::min<size_t>(m_rest.size(), 2);
        std::from_chars(m_rest.data(), m_rest.data() + digits, code, 16);
        m_rest.remove_prefix(digits);
        AddByte(char(code));
    }

    void AddByte(char byte)
    {
        if (m_skip > 0) {
            --m_skip;
            return;
        }
        for (const QChar character : m_decoder.Decode(byte, CodePage()))
            Add(character);
    }

    // Text that names a font is in that font's code page too.
    int CodePage() const
    {
        const bool inTable = m_state.destination == Destination::FontTable;
        const auto font = m_fonts.find(inTable ? m_font : m_state.font.value_or(m_defaultFont));
        return font != m_fonts.end() && font->second.codePage ? font->second.codePage : m_codePage;
    }

    void ReadPlain(char first)
    {
        if (m_decoder.IsInsideCharacter()) { // the second byte of a character may be a plain letter
            AddByte(first);
            return;
        }
        // All bytes of one character together.
        size_t more = 0;
        while (uchar(first) >= 0xC0 && more < m_rest.size() && (uchar(m_rest[more]) & 0xC0) == 0x80)
            ++more;
        const QString text = QString::fromUtf8(std::string(1, first).append(m_rest.substr(0, more)));
        m_rest.remove_prefix(more);
        for (const QChar character : text)
            Add(character);
    }

    void Add(QChar character)
    {
        if (m_skip > 0) {
            --m_skip;
        } else if (m_state.destination == Destination::Text) {
            // A heading without a number may still have the tab that follows one.
            const bool noNumber = m_state.listNumber && character == '\t' && IsAtParagraphStart();
            if (!m_state.hidden && !noNumber)
                m_text += character;
        } else if (m_state.destination == Destination::FontTable) {
            if (character != ';')
                m_fonts[m_font].name += character;
        } else if (m_state.destination == Destination::FieldInstruction) {
            m_instruction += character;
        } else if (m_state.destination == Destination::ColorTable && character == ';') {
            m_colors.push_back(m_color);
            m_color = {};
        }
    }

    void Apply(std::string_view word, std::optional<int> number)
    {
        if (const auto symbol = Symbols.find(word); symbol != Symbols.end())
            Add(symbol->second);
        else if (word == "fonttbl")
            m_state.destination = Destination::FontTable;
        else if (word == "colortbl")
            m_state.destination = Destination::ColorTable;
        else if (word == "field")
            m_instruction.clear(); // the field before may have had no result
        else if (word == "fldinst")
            m_state.destination = Destination::FieldInstruction;
        else if (OtherTexts.contains(word))
            m_state.destination = Destination::Nowhere;
        else if (word == "listtext")
            m_state.listNumber = true;
        else if (word == "uc")
            m_state.fallbackLength = std::max(number.value_or(1), 0);
        else if (word == "u")
            AddUnicode(number.value_or('?'));
        else if (m_state.destination == Destination::FontTable)
            ApplyToFont(word, number.value_or(0));
        else if (m_state.destination == Destination::ColorTable)
            ApplyToColor(word, number.value_or(0));
        else if (m_state.destination == Destination::Text && !ApplyToDocument(word, number.value_or(0)) &&
                 !ApplyToParagraph(word, number.value_or(0)))
            ApplyToCharacters(word, number);
    }

    void AddUnicode(int code)
    {
        m_skip = 0;
        Add(QChar(char16_t(code))); // negative above 0x7FFF
        m_skip = m_state.fallbackLength;
    }

    void ApplyToFont(std::string_view word, int value)
    {
        if (word == "f")
            m_font = value;
        else if (word == "fcharset")
            m_fonts[m_font].codePage = CodePageOfCharset(value);
        else if (word == "cpg")
            m_fonts[m_font].codePage = value;
    }

    bool ApplyToDocument(std::string_view word, int value)
    {
        if (word == "deff")
            m_defaultFont = value;
        else if (word == "ansicpg")
            m_codePage = value;
        else if (word == "mac")
            m_codePage = MacCodePage;
        else if (word == "pc" || word == "pca")
            m_codePage = word == "pc" ? 437 : 850;
        else
            return false;
        return true;
    }

    void ApplyToColor(std::string_view word, int value)
    {
        if (!m_color.isValid())
            m_color = Qt::black;
        value = std::clamp(value, 0, 255);
        if (word == "red")
            m_color.setRed(value);
        else if (word == "green")
            m_color.setGreen(value);
        else if (word == "blue")
            m_color.setBlue(value);
    }

    bool ApplyToParagraph(std::string_view word, int value)
    {
        if (word == "par" || word == "row" || word == "\r" || word == "\n") {
            EndParagraph();
            m_newParagraph = true; // deferred to its first character, so the last \par adds no empty line
        } else if (word == "sect" || word == "page" || word == "column") {
            EndText(); // adds no empty line after a \par
            m_newParagraph = true;
        } else if (word == "pard") {
            m_state.paragraph = {};
            m_state.lineSpacing = 0;
        } else if (word == "ql" || word == "qj") {
            m_state.paragraph.clearProperty(QTextFormat::BlockAlignment);
        } else if (word == "qc" || word == "qr") {
            m_state.paragraph.setAlignment(word == "qc" ? Qt::AlignHCenter : Qt::AlignRight);
        } else if (word == "li") {
            m_state.paragraph.setLeftMargin(value / TwipsPerPixel);
        } else if (word == "fi") {
            m_state.paragraph.setTextIndent(value / TwipsPerPixel);
        } else if (word == "sa") {
            m_state.paragraph.setBottomMargin(value / TwipsPerPixel);
        } else if (word == "sl") {
            m_state.lineSpacing = value;
        } else if (word == "slmult") {
            m_state.proportionalSpacing = value != 0;
        } else {
            return false;
        }
        return true;
    }

    void ApplyToCharacters(std::string_view word, std::optional<int> number)
    {
        Flush();
        QTextCharFormat& format = m_state.character;
        const bool on = number.value_or(1) != 0;
        if (word == "plain") {
            format = {};
            m_state.faceWeight = QFont::Normal;
            m_state.font.reset();
            m_state.hidden = false;
        } else if (word == "v") {
            m_state.hidden = on;
        } else if (word == "b") {
            format.setFontWeight(on ? int(QFont::Bold) : m_state.faceWeight);
        } else if (word == "i") {
            format.setFontItalic(on);
        } else if (word == "ul" || word == "ulnone") {
            format.setFontUnderline(on && word == "ul");
        } else if (word == "fs") { // half points
            format.setProperty(QTextFormat::FontPixelSize,
                               std::clamp(number.value_or(24) * 2 / 3, 1, LargestFontPixels));
        } else if (word == "f") {
            SetFont(number.value_or(0));
        } else if (word == "cf") {
            const auto index = size_t(std::max(number.value_or(0), 0));
            if (index < m_colors.size() && m_colors[index].isValid())
                format.setForeground(m_colors[index]);
            else
                format.clearForeground();
        } else if (word == "fldrslt") {
            if (const QString address = AddressOf(std::exchange(m_instruction, {})); !address.isEmpty()) {
                format.setAnchor(true);
                format.setAnchorHref(address);
            }
        }
    }

    void SetFont(int number)
    {
        m_state.font = number;
        const QString& name = m_fonts[number].name;
        if (name.isEmpty())
            return;
        LOGFONTW description{};
        name.left(LF_FACESIZE - 1).toWCharArray(description.lfFaceName);
        const QFont font = FontObject(description).GetFace().font;
        QTextCharFormat& format = m_state.character;
        format.setFontFamilies(font.families());
        if (format.fontWeight() != QFont::Bold)
            format.setFontWeight(font.weight());
        m_state.faceWeight = font.weight();
    }

    void Flush()
    {
        if (m_text.isEmpty())
            return;
        BeginParagraph();
        if (!m_state.font)
            SetFont(m_defaultFont);
        QTextCharFormat format = m_state.character;
        if (format.isAnchor())
            MakeLink(format);
        m_cursor.insertText(m_text, format);
        m_text.clear();
    }

    bool IsAtParagraphStart() const { return m_text.isEmpty() && (m_newParagraph || m_cursor.atBlockStart()); }

    void BeginParagraph()
    {
        if (std::exchange(m_newParagraph, false))
            m_cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
    }

    void EndText()
    {
        Flush();
        if (!m_newParagraph)
            EndParagraph();
    }

    void EndParagraph()
    {
        Flush();
        BeginParagraph();
        QTextBlockFormat format = m_state.paragraph;
        const int spacing = m_state.lineSpacing;
        constexpr int singleSpacing = 240;
        if (spacing != 0 && m_state.proportionalSpacing)
            format.setLineHeight(spacing * 100.0 / singleSpacing, QTextBlockFormat::ProportionalHeight);
        else if (spacing != 0)
            format.setLineHeight(std::abs(spacing) / TwipsPerPixel,
                                 spacing < 0 ? QTextBlockFormat::FixedHeight : QTextBlockFormat::MinimumHeight);
        m_cursor.setBlockFormat(format);
    }

    std::string_view m_rest;
    QTextCursor m_cursor;
    State m_state;
    std::vector<State> m_groups;
    QString m_text; // not inserted yet, all in the current format
    int m_skip = 0;
    int m_codePage = WesternCodePage;
    CodePageDecoder m_decoder;
    bool m_newParagraph = false;
    QString m_instruction; // of the field whose result follows
    struct Font {
        QString name;
        int codePage = 0; // that of the document
    };
    std::map<int, Font> m_fonts;
    int m_font = 0; // the one that the table describes
    int m_defaultFont = 0;
    std::vector<QColor> m_colors;
    QColor m_color; // invalid: the default colour
};

} // namespace

bool IsRtf(std::string_view text)
{
    return text.starts_with("{\\rtf") || text.starts_with("{\\urtf");
}

void ReadRtf(std::string_view rtf, QTextDocument& document)
{
    document.clear();
    document.setUndoRedoEnabled(false);
    QTextCursor step(&document);
    step.beginEditBlock(); // otherwise the document examines the whole paragraph after each piece of text
    Reader(rtf, document).Read();
    step.endEditBlock();
    document.setUndoRedoEnabled(true);
}

} // namespace QtLayer
