#include "platform/qt/controls/rtfreader.h"
#include "platform/qt/controls/textlinks.h"
#include "platform/qt/controls/textview.h"
#include "platform/qt/textlayout.h"
#include "tests/platform/qt/canvas.h"

#include <QFontInfo>
#include <QTextBlock>

#include <gtest/gtest.h>

#include <set>

using namespace QtLayer;

namespace {

class TextDrawing : public testing::Test {
protected:
    TextDrawing() { SetBkMode(canvas.Context(), TRANSPARENT); }

    void UseFont(int height, const wchar_t* face = L"Segoe UI", int weight = FW_NORMAL)
    {
        LOGFONTW description{};
        description.lfHeight = height;
        description.lfWeight = weight;
        std::wcsncpy(description.lfFaceName, face, LF_FACESIZE - 1);
        const HFONT font = CreateFontIndirectW(&description);
        SelectObject(canvas.Context(), font);
        DeleteObject(font);
    }

    SIZE Measure(const wchar_t* text, UINT format, int width = 0)
    {
        RECT area{0, 0, width, 0};
        const int height = DrawTextExW(canvas.Context(), text, -1, &area, format | DT_CALCRECT);
        EXPECT_EQ(height, area.bottom);
        return {area.right, area.bottom};
    }

    // The smallest rectangle around what drawing into the area changed.
    RECT Draw(const wchar_t* text, RECT area, UINT format)
    {
        canvas.Clear();
        DrawTextExW(canvas.Context(), text, -1, &area, format);
        return canvas.Drawn();
    }

    Canvas canvas{400, 200};
};

TEST_F(TextDrawing, EveryKindOfLineEndCountsOnce)
{
    const LONG lineHeight = Measure(L"a", 0).cy;
    const std::pair<const wchar_t*, int> texts[] = {
        {L"a\nb", 2},   {L"a\rb", 2},   {L"a\r\nb", 2},     {L"a\n\rb", 2},
        {L"a\n\nb", 3}, {L"a\r\rb", 3}, {L"a\r\n\r\nb", 3}, {L"a\n\r\n\rb", 3},
    };
    for (const auto& [text, lines] : texts) {
        EXPECT_EQ(Measure(text, 0).cy, lines * lineHeight) << testing::PrintToString(text);
        EXPECT_EQ(Measure(text, DT_WORDBREAK, 200).cy, lines * lineHeight) << testing::PrintToString(text);
    }
}

TEST_F(TextDrawing, WhatIsMeasuredIsWhatIsDrawn)
{
    const struct {
        const wchar_t* text;
        UINT format;
        int width; // 0: unlimited
    } cases[]{
        {L"Hamburg", DT_SINGLELINE, 0},
        {L"Hamburg", DT_SINGLELINE | DT_NOCLIP | DT_VCENTER, 0},
        {L"one\r\ntwo\nthree words here", DT_LEFT, 0},
        {L"The packages are fetched and checked before they are stored.", DT_WORDBREAK, 120},
        {L"The packages are fetched and checked before they are stored.", DT_WORDBREAK | DT_EDITCONTROL, 61},
        {L"centred words that need more than one line", DT_WORDBREAK | DT_CENTER, 97},
        {L"name\tsize\tstate", DT_EXPANDTABS, 0},
        {L"W\u00E4hrung \u20AC \u4E2D\u6587", DT_SINGLELINE, 0},
    };
    for (const int height : {-12, -13, -16, -27}) {
        UseFont(height);
        for (const auto& test : cases) {
            const SIZE size = Measure(test.text, test.format, test.width);
            const RECT area{5, 5, 5 + size.cx, 5 + size.cy};
            const RECT drawn = Draw(test.text, area, test.format | DT_NOCLIP);
            SCOPED_TRACE(testing::Message() << height << " " << test.text << " drawn " << Text(drawn));
            EXPECT_GE(drawn.left, area.left - 1); // letters may lean out by a pixel
            EXPECT_LE(drawn.right, area.right + 1);
            EXPECT_GE(drawn.top, area.top);
            EXPECT_LE(drawn.bottom, area.bottom);
            EXPECT_GE(drawn.right, area.right - 4);
            // Drawn into what was measured, it breaks at the same places.
            EXPECT_EQ(Measure(test.text, test.format, size.cx).cy, size.cy);
        }
    }
}

TEST_F(TextDrawing, ExtentAndDrawTextAgree)
{
    for (const wchar_t* face : {L"Segoe UI", L"Segoe UI Light", L"Segoe UI Semibold", L"No Such Face"}) {
        UseFont(-16, face);
        SIZE extent{};
        EXPECT_TRUE(GetTextExtentPoint32W(canvas.Context(), L"Hello, World", 12, &extent));
        const SIZE measured = Measure(L"Hello, World", DT_SINGLELINE);
        EXPECT_EQ(extent.cx, measured.cx);
        EXPECT_EQ(extent.cy, measured.cy);
        EXPECT_GT(extent.cx, 60);
    }
    UseFont(-16);
    EXPECT_EQ(Measure(L"Hg", DT_SINGLELINE).cy, 21) << "lines keep their height whatever face is installed";
    EXPECT_EQ(Measure(L"", DT_SINGLELINE).cy, 0);
}

// Documents ask for fonts that this system replaces by others with the same widths.
TEST_F(TextDrawing, TheSystemNamesTheSubstituteForAFont)
{
    const auto familyOf = [](const wchar_t* name) {
        LOGFONTW description{};
        std::wcsncpy(description.lfFaceName, name, LF_FACESIZE - 1);
        return QFontInfo(FontObject(description).GetFace().font).family();
    };
    for (const wchar_t* name : {L"Times New Roman", L"Courier New"}) {
        EXPECT_EQ(familyOf(name), QFontInfo(QFont(QString::fromWCharArray(name))).family());
        EXPECT_NE(familyOf(name), familyOf(L"Segoe UI"));
    }
    EXPECT_EQ(familyOf(L"No Such Face"), familyOf(L"Segoe UI"));
}

TEST_F(TextDrawing, AlignsInsideTheRectangle)
{
    const RECT area{50, 20, 350, 120};
    const auto centre = [](LONG from, LONG to) { return (from + to) / 2; };
    EXPECT_NEAR(Draw(L"HHH", area, DT_SINGLELINE).left, 50, 3);
    EXPECT_NEAR(Draw(L"HHH", area, DT_SINGLELINE | DT_RIGHT).right, 350, 3);
    const RECT middle = Draw(L"HHH", area, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
    EXPECT_NEAR(centre(middle.left, middle.right), 200, 1);
    EXPECT_NEAR(centre(middle.top, middle.bottom), 70, 2);
    EXPECT_NEAR(Draw(L"HHH", area, DT_SINGLELINE | DT_BOTTOM).bottom, 120, 5);
    EXPECT_LT(Draw(L"HHH", area, DT_VCENTER).top, 30) << "only single lines are centred vertically";
}

TEST_F(TextDrawing, ShortensAndClipsWhatDoesNotFit)
{
    const wchar_t* const text = L"A rather long name of a file that will never fit";
    const RECT narrow{10, 10, 90, 30};
    EXPECT_LE(Draw(text, narrow, DT_SINGLELINE).right, 90);
    EXPECT_GT(Draw(text, narrow, DT_SINGLELINE | DT_NOCLIP).right, 150);
    const RECT shortened = Draw(text, narrow, DT_SINGLELINE | DT_NOCLIP | DT_END_ELLIPSIS);
    EXPECT_LE(shortened.right, 91);
    EXPECT_GT(shortened.right, 70);

    // The end of a path stays readable: the same letters end both pictures.
    const wchar_t* const path = L"/home/someone/Downloads/a/very/deep/folder/last";
    EXPECT_LE(Draw(path, {10, 10, 100, 30}, DT_SINGLELINE | DT_NOCLIP | DT_PATH_ELLIPSIS).right, 101);

    // A text of many lines shows that there is more.
    const RECT two{10, 10, 110, 10 + 2 * Measure(L"x", 0).cy};
    const RECT drawn = Draw(text, two, DT_WORDBREAK | DT_NOCLIP | DT_END_ELLIPSIS);
    EXPECT_LE(drawn.bottom, two.bottom);
    EXPECT_GT(Draw(text, two, DT_WORDBREAK | DT_NOCLIP).bottom, two.bottom);
    EXPECT_LE(Draw(text, two, DT_WORDBREAK | DT_NOCLIP | DT_EDITCONTROL).bottom, two.bottom);
}

TEST_F(TextDrawing, ColoursAndBackground)
{
    const RECT area{10, 10, 200, 40};
    UseFont(-27, L"Segoe UI", FW_BOLD);
    SetTextColor(canvas.Context(), Blue);
    const RECT drawn = Draw(L"III", area, DT_SINGLELINE);
    const int middle = (drawn.top + drawn.bottom) / 2;
    bool blue = false;
    for (int x = drawn.left; x < drawn.right; ++x)
        blue |= canvas.Pixel(x, middle) == Blue;
    EXPECT_TRUE(blue);

    SetTextColor(canvas.Context(), CLR_INVALID);
    Draw(L"III", area, DT_SINGLELINE);
    bool black = false;
    for (int x = drawn.left; x < drawn.right; ++x)
        black |= canvas.Pixel(x, middle) == RGB(0, 0, 0);
    EXPECT_TRUE(black) << "no colour means black";

    canvas.Clear();
    SetBkColor(canvas.Context(), Red);
    ExtTextOutW(canvas.Context(), 0, 0, ETO_OPAQUE, &area, L"", 0);
    EXPECT_EQ(Text(canvas.Drawn()), "10,10,200,40");
    EXPECT_EQ(canvas.Pixel(11, 11), Red);
}

TEST_F(TextDrawing, FontsDescribeThemselves)
{
    LOGFONTW description{};
    description.lfHeight = -13;
    description.lfEscapement = 900;
    description.lfWeight = 300;
    description.lfItalic = 1;
    std::wcscpy(description.lfFaceName, L"A face with exactly 31 letters.");
    const HFONT font = CreateFontIndirectW(&description);
    LOGFONTW back{};
    EXPECT_EQ(GetObjectW(font, sizeof back, &back), int(sizeof back));
    EXPECT_EQ(std::memcmp(&back, &description, sizeof back), 0);
    EXPECT_EQ(GetObjectW(font, 10, &back), 0);

    // A quarter turn counter-clockwise: the text climbs from its corner.
    SelectObject(canvas.Context(), font);
    const RECT drawn = Draw(L"upwards", {100, 150, 300, 190}, DT_SINGLELINE | DT_NOCLIP);
    EXPECT_LT(drawn.top, 130);
    EXPECT_LE(drawn.bottom, 151);
    EXPECT_LT(drawn.right - drawn.left, 20);

    NONCLIENTMETRICSW metrics{};
    metrics.cbSize = sizeof metrics;
    EXPECT_TRUE(SystemParametersInfoW(SPI_GETNONCLIENTMETRICS, sizeof metrics, &metrics, 0));
    EXPECT_EQ(metrics.lfMessageFont.lfHeight, -12);
}

// With any substitute font, the first line is aligned with drawn text.
TEST(TextView, TheLastLineHasRoom)
{
    FontObject::Face face = FontObject(MessageFont()).GetFace();
    face.ascent += 5;
    TextView view(L"\n");
    view.SetFont(face);
    view.SetPlainText("gpqy\ngpqy");
    const auto paint = [&view](int height) {
        QImage image(100, 100, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        view.SetRoom({0, 0, 100, height});
        view.Paint(painter, {Qt::black});
        return image;
    };
    EXPECT_TRUE(paint(view.TextSize().height()) == paint(100));
}

// The view adds up character widths; drawn text is shaped. Both must break at the same places.
TEST(TextView, WrapsLikeDrawnText)
{
    const FontObject font(MessageFont());
    QString text;
    while (text.size() < 1500) // several portions of drawn text
        text += "AVA To Way, well-known (words) and/or a_word_that_is_too_long_in_the_narrow_lines. ";
    TextView view(L"\n");
    view.SetFont(font.GetFace());
    view.SetWrapping(true, Qt::AlignLeft);
    view.SetPlainText(text);
    for (const int width : {70, 133, 400}) {
        view.SetRoom({0, 0, width + 1, 100}); // the caret takes a pixel
        QStringList lines;
        for (const TextView::Line& line : view.Lines())
            lines += text.mid(line.start, line.Length()).trimmed();
        QStringList drawn;
        for (const TextLine& line : LayOutText(font.GetFace(), text, {width, 0}, DT_WORDBREAK | DT_EDITCONTROL).lines)
            drawn += line.text;
        EXPECT_EQ(lines.join('|').toStdString(), drawn.join('|').toStdString()) << width;
    }
}

// Some letters reach beyond their own width.
TEST(TextView, ASelectionOverAWrappedLineHasNoGap)
{
    for (char letter = 'a'; letter <= 'z'; ++letter) {
        TextView view(L"\n");
        view.SetFont(FontObject(MessageFont()).GetFace());
        view.SetWrapping(true, Qt::AlignLeft);
        view.SetRoom({0, 0, 100, 40});
        view.SetPlainText(QString("nnn") + letter + " nnnnnnnnnnnnn");
        view.Cursor().select(QTextCursor::Document);
        ASSERT_EQ(view.Lines().size(), 2U);
        QImage image(100, 40, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        view.Paint(painter, {Qt::black});
        int end = 100;
        while (end > 0 && image.pixelColor(end - 1, 1) == Qt::white)
            --end;
        EXPECT_GT(end, 20);
        for (int x = 0; x < end; ++x)
            EXPECT_NE(image.pixelColor(x, 1), QColor(Qt::white)) << letter << " " << x;
    }
}

TEST(TextView, ALongLineHasNoSeams)
{
    const FontObject font(MessageFont());
    TextView view(L"\n");
    view.SetFont(font.GetFace());
    view.SetRoom({0, 0, 100, 20});
    view.SetPlainText(QString(200'000, 'n'));
    const double width = font.GetFace().metrics.horizontalAdvance('n');
    for (const int position : {999, 1000, 1001, 123'456, 200'000}) {
        view.Cursor().setPosition(position);
        view.ScrollToCaret();
        const QPoint place = view.PlaceOf(position);
        EXPECT_TRUE(view.Room().contains(place));
        EXPECT_NEAR(place.x() + view.Scrolled().x(), position * width, 1);
        EXPECT_EQ(view.PositionAt(place), position);
    }
}

TEST(TextView, AnEmojiIsOneCharacterBesideAnyLetter)
{
    const QString face = "\U0001F600";
    const QString family = "\U0001F469\u200D\U0001F469\u200D\U0001F467";
    const QString flag = "\U0001F1F9\U0001F1ED";
    const QString darkThumb = "\U0001F44D\U0001F3FD";
    for (const QString& emoji : {face, family, flag, darkThumb}) {
        const int end = 1 + int(emoji.size());
        for (const QChar letter : QString("a\u05D0\u0E01\u0915\u0995\u0B95")) { // also Thai, Hindi, Bengali and Tamil
            for (const QString& text : {letter + emoji, ' ' + emoji + letter, letter + emoji + emoji}) {
                EXPECT_EQ(NextCharacter(text, 1, Direction::Forward), end) << text.toStdString();
                EXPECT_EQ(NextCharacter(text, end, Direction::Backward), 1) << text.toStdString();
            }
        }
        // With Hebrew in the line, the caret moves as the text is seen.
        TextView view(L"\n");
        view.SetFont(FontObject(MessageFont()).GetFace());
        view.SetRoom({0, 0, 300, 20});
        view.SetPlainText("\u05D0\u0E01" + emoji + 'x');
        const auto isInside = [&](int position) { return position > 2 && position <= end; };
        for (const Side side :
             {Side::Left, Side::Left, Side::Left, Side::Left, Side::Right, Side::Right, Side::Right}) {
            view.Cursor().setPosition(view.PositionBeside(side));
            EXPECT_FALSE(isInside(view.Cursor().position())) << emoji.toStdString();
        }
        for (int x = 0; x < 300; ++x)
            EXPECT_FALSE(isInside(view.PositionAt({x, 5}))) << emoji.toStdString() << " " << x;
    }
}

TEST(TextView, LeftAndRightLeadThroughAllOfAWrappedParagraph)
{
    const QString hebrew = "\u05D0\u05D1\u05D2\u05D3 ";
    for (const QString& text : {"some words " + hebrew + hebrew + hebrew + "more",
                                hebrew + "some " + hebrew + "words " + hebrew + hebrew + "1234 56"}) {
        for (int width = 50; width < 250; width += 10) {
            TextView view(L"\n");
            view.SetFont(FontObject(MessageFont()).GetFace());
            view.SetWrapping(true, Qt::AlignLeft);
            view.SetRoom({0, 0, width, 200});
            view.SetPlainText(text);
            const Side onwards = text.isRightToLeft() ? Side::Left : Side::Right;
            std::set<int> passed{0};
            for (int next = view.PositionBeside(onwards); passed.insert(next).second;
                 next = view.PositionBeside(onwards))
                view.Cursor().setPosition(next);
            EXPECT_EQ(int(passed.size()), text.size() + 1) << text.toStdString() << " " << width;
        }
    }
}

// Word processors name only the fonts that differ from the document's own.
TEST(Rtf, TextWithoutAFontHasThatOfTheDocument)
{
    QTextDocument document;
    ReadRtf(R"({\rtf1\deff1{\fonttbl{\f0 Courier New;}{\f1 Times New Roman;}}one{\f0 two}\plain three})", document);
    std::vector<std::string> families;
    for (auto part = document.begin().begin(); !part.atEnd(); ++part)
        families.push_back(part.fragment().charFormat().fontFamilies().toStringList().value(0).toStdString());
    EXPECT_EQ(families, (std::vector<std::string>{"Times New Roman", "Courier New", "Times New Roman"}));
}

TEST(Rtf, OnlyAnAddressIsALink)
{
    const std::pair<const char*, const char*> fields[] = {
        {R"(HYPERLINK "https://a.example/b" \\o "tip")", "https://a.example/b"},
        {"HYPERLINK https://a.example/b", "https://a.example/b"},
        {R"(HYPERLINK \\l "chapter")", ""},
        {R"(HYPERLINK "#chapter")", ""},
        {R"(DATE \\@ "d MMMM")", ""},
        {"PAGE", ""},
        {"", ""},
    };
    for (const auto& [instruction, address] : fields) {
        QTextDocument document;
        ReadRtf(std::string(R"({\rtf1{\field{\*\fldinst )") + instruction + R"(}{\fldrslt shown}}})", document);
        EXPECT_EQ(document.toPlainText(), "shown");
        const QTextCharFormat format =
            document.allFormats().at(document.begin().begin().fragment().charFormatIndex()).toCharFormat();
        EXPECT_EQ(format.anchorHref().toStdString(), address);
        EXPECT_EQ(format.isAnchor(), *address != 0) << instruction;
        EXPECT_EQ(format.fontUnderline(), *address != 0) << instruction;
    }
}

TEST(Rtf, ABreakSeparatesTheTextAroundIt)
{
    QTextDocument document;
    ReadRtf(R"({\rtf1 one\page two\column three\sect four\par\sect five\sect})", document);
    EXPECT_EQ(document.toPlainText(), "one\ntwo\nthree\nfour\nfive");
}

// Word processors write a list item as a hanging line: its number, a tab, and the text at the left margin.
TEST(Rtf, AListItemStandsInOneColumn)
{
    for (const char* const indent : {R"(\li360\fi-360)", R"(\li720\fi-360)", R"(\li1500\fi-1500)"}) {
        TextView view(L"\n");
        view.SetFont(FontObject(MessageFont()).GetFace());
        view.SetWrapping(true, Qt::AlignLeft);
        view.SetRoom({0, 0, 250, 100});
        ReadRtf(std::string(R"({\rtf1\pard)") + indent +
                    R"({\listtext\bullet\tab}some words that need more than one line here\par})",
                view.Document());
        view.TextChanged();
        ASSERT_GT(view.Lines().size(), 1U);
        const int second = view.Lines()[1].start;
        EXPECT_EQ(view.PlaceOf(2).x(), view.PlaceOf(second).x()) << indent;
        EXPECT_LT(view.PlaceOf(0).x(), view.PlaceOf(2).x());
    }
}

TEST(Rtf, ATabAloneIsNoListNumber)
{
    QTextDocument document;
    ReadRtf(
        R"({\rtf1{\listtext\plain \tab}Heading\par{\listtext\plain \tab}Another\par{\listtext{\b 1.}\tab}Item\par})",
        document);
    EXPECT_EQ(document.toPlainText(), "Heading\nAnother\n1.\tItem");
}

TEST(TextLinks, EachKindIsFoundOnRequest)
{
    const struct {
        WPARAM kinds;
        QString text;
        QString links;
    } cases[]{
        {AURL_ENABLEURL, R"((www.a.example). me@a.example C:\a +49 30 123456)", "www.a.example"},
        {AURL_ENABLEURL | AURL_ENABLEEMAILADDR, "ftp://me@a.example/b, me@a.example.",
         "ftp://me@a.example/b|me@a.example"},
        {AURL_ENABLETELNO, "+49 (30) 123-456, tel:123456, +1 or 1234567", "+49 (30) 123-456|tel:123456"},
        {AURL_ENABLEDRIVELETTERS, R"(In C:\a\b.txt, not AC:\a)", R"(C:\a\b.txt)"},
        {AURL_ENABLEURL, "\u65E5http://a.example/\u672C", "http://a.example/"},
        {AURL_ENABLEEAURLS, "\u65E5http://a.example/\u672C", "http://a.example/\u672C"},
        {AURL_ENABLEURL | AURL_DISABLEMIXEDLGC, "http://b\u0430nk.example www.\u0430.example/a\u0430",
         "www.\u0430.example/a\u0430"},
    };
    for (const auto& [kinds, text, links] : cases) {
        QStringList found;
        for (const TextRange link : FindLinks(text, {0, int(text.size())}, kinds))
            found += text.mid(link.start, link.Length());
        EXPECT_EQ(found.join('|').toStdString(), links.toStdString());
    }
}

TEST_F(TextDrawing, AnEndlessTextHasAHeightThatFits)
{
    UseFont(-4000);
    const SIZE size = Measure(std::wstring(500'000, L'\n').c_str(), 0);
    EXPECT_GT(size.cy, 0);
    EXPECT_LE(size.cy, 1 << 28);
}

} // namespace
