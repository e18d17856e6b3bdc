#include "platform/text.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

constexpr uint64_t large = 0xFEDCBA9876543210;

TEST(FormatText, FollowsOneSetOfRules)
{
    const wchar_t* none = nullptr;
    int object = 0;
    const struct {
        std::wstring actual;
        std::wstring expected;
    } cases[] = {
        {FormatText(L"plain, 100%%"), L"plain, 100%"},
        {FormatText(L"%s|%ls|%S|%hs|%ws", L"wide \x20AC", L"w", "n\xC3\xA4rrow", "n", L"w"), L"wide €|w|närrow|n|w"},
        {FormatText(L"%s|%S", none, static_cast<const char*>(nullptr)), L"(null)|(null)"},
        {FormatText(L"[%5s][%-5s][%.2s][%5.1S]", L"ab", L"ab", L"abc", "abc"), L"[   ab][ab   ][ab][    a]"},
        {FormatText(L"%*d|%-*d|%.*s", 4, 7, 4, 7, 2, L"abc"), L"   7|7   |ab"},
        {FormatText(L"%c%C%lc", L'\x20AC', 'x', L'y'), L"€xy"},
        {FormatText(L"%d %i %d", INT_MIN, -1, INT_MAX), L"-2147483648 -1 2147483647"},
        {FormatText(L"%I64u %I64d %llu %lld", large, INT64_MIN, large, int64_t(-5)),
         L"18364758544493064720 -9223372036854775808 18364758544493064720 -5"},
        {FormatText(L"%ld %lu %lX %I32u", -1, 0xFFFFFFFF, 0xABCDEF01, 7), L"-1 4294967295 ABCDEF01 7"},
        {FormatText(L"%zu %hu %hhd", size_t(large), 0x12345, 0x1FF), L"18364758544493064720 9029 -1"},
        {FormatText(L"%08lX|%#x|%#010x|%x|%#x", 0x80004005, 255, 255, 255, 0), L"80004005|0xff|0x000000ff|ff|0"},
        {FormatText(L"%05d|%-5d|%+d|% d|%.3d|%6.3d|%.0d", -42, -42, 42, 42, 7, 7, 0),
         L"-0042|-42  |+42| 42|007|   007|"},
        {FormatText(L"%p|%#p", none, reinterpret_cast<void*>(0x1AB)), L"0000000000000000|0X00000000000001AB"},
        {FormatText(L"%y, %q and %"), L"%y, %q and %"},
    };
    for (const auto& [actual, expected] : cases)
        EXPECT_EQ(actual, expected);

    const std::wstring pointer = FormatText(L"%p", &object);
    EXPECT_EQ(pointer.size(), 16u);
    EXPECT_EQ(TextToUInt64(pointer, 16), reinterpret_cast<uintptr_t>(&object));
}

TEST(FormatText, TextsOfAnyLengthComeWhole)
{
    for (const size_t length : {511u, 512u, 513u, 100'000u}) {
        const std::wstring text(length, L'x');
        EXPECT_EQ(FormatText(L"<%s>%d", text.c_str(), 5), L"<" + text + L">5");
        EXPECT_EQ(FormatText(L"%*d", int(length), 5), std::wstring(length - 1, L' ') + L"5");
    }
}

TEST(Utf8, ConvertsAndReplacesWhatIsIllFormed)
{
    const struct {
        std::string_view bytes;
        std::wstring_view text;
    } cases[] = {
        {"", L""},
        {"long enough for the fast path \xE2\x82\xAC, then on again",
         L"long enough for the fast path €, then on again"},
        {"\xF0\x9F\x98\x80\xF4\x8F\xBF\xBF", L"\U0001F600\U0010FFFF"},
        {"a\x80z", L"a\xFFFDz"},                           // a lone continuation byte
        {"\xC0\xAF", L"\xFFFD\xFFFD"},                     // overlong "/"
        {"\xE0\x80\xAF", L"\xFFFD\xFFFD\xFFFD"},           // likewise
        {"\xED\xA0\x80", L"\xFFFD\xFFFD\xFFFD"},           // half of a surrogate pair
        {"\xF4\x90\x80\x80", L"\xFFFD\xFFFD\xFFFD\xFFFD"}, // beyond the last character
        {"\xE2\x82", L"\xFFFD"},                           // truncated at the end
        {"\xE2\x82(", L"\xFFFD("},                         // truncated in the middle: the next character is not lost
    };
    for (const auto& [bytes, text] : cases)
        EXPECT_EQ(WideFromUtf8(bytes), text) << testing::PrintToString(bytes);
    EXPECT_EQ(Utf8FromWide(cases[1].text), cases[1].bytes);
    EXPECT_EQ(Utf8FromWide(cases[2].text), cases[2].bytes);
    EXPECT_EQ(Utf8FromWide(std::wstring{wchar_t(0xD800), wchar_t(0x110000), wchar_t(-1), L'a'}),
              "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD"
              "a");
}

TEST(Utf16, ConvertsPairsAndReplacesHalves)
{
    EXPECT_EQ(Utf16FromWide(L"a€\U0001F600"), u"a€\U0001F600");
    EXPECT_EQ(WideFromUtf16(u"a€\U0001F600"), L"a€\U0001F600");
    const char16_t halves[] = {0xDE00, u'a', 0xD83D, u'b', 0xD83D};
    EXPECT_EQ(WideFromUtf16({halves, 5}), L"\xFFFD"
                                          L"a\xFFFD"
                                          L"b\xFFFD");
}

TEST(TextCase, FoldsByOneTable)
{
    EXPECT_TRUE(EqualNoCase(L"ÄÖÜ ΣΩ ЖЯ Ÿ", L"äöü σω жя ÿ"));
    EXPECT_FALSE(EqualNoCase(L"i", L"\x0130")); // no Turkish case rules
    EXPECT_FALSE(EqualNoCase(L"a", L"ab"));
    EXPECT_LT(CompareNoCase(L"Alpha", L"beta"), 0);
    EXPECT_GT(CompareNoCase(L"beta", L"Alpha"), 0);
    for (wchar_t character = 0; character < 0x20000; ++character) {
        const wchar_t lower = LowerInvariant(character);
        if (lower != character) {
            ASSERT_EQ(UpperInvariant(lower), character);
        }
    }
}

TEST(TextNumbers, AreReadWithTheWidthOfTheirName)
{
    const struct {
        const wchar_t* text;
        int base;
        int32_t value;
        size_t length;
        bool overflow;
    } cases[] = {
        {L" \t-12x", 0, -12, 5, false},
        {L"0x1F", 0, 31, 4, false},
        {L"0xg", 0, 0, 1, false},
        {L"010", 0, 8, 3, false},
        {L"010", 10, 10, 3, false},
        {L"ff", 16, 255, 2, false},
        {L"2147483647", 10, INT32_MAX, 10, false},
        {L"2147483648", 10, INT32_MAX, 10, true},
        {L"-2147483648", 10, INT32_MIN, 11, false},
        {L"-99999999999999999999999", 10, INT32_MIN, 24, true},
        {L"", 0, 0, 0, false},
        {L"  -", 0, 0, 0, false},
        {L"abc", 0, 0, 0, false},
    };
    for (const auto& test : cases) {
        TextNumberEnd end;
        EXPECT_EQ(TextToInt32(test.text, test.base, &end), test.value) << Utf8FromWide(test.text);
        EXPECT_EQ(end.length, test.length) << Utf8FromWide(test.text);
        EXPECT_EQ(end.overflow, test.overflow) << Utf8FromWide(test.text);
    }
    TextNumberEnd end;
    EXPECT_EQ(TextToUInt32(L"-1", 0, &end), 4294967295u);
    EXPECT_FALSE(end.overflow);
    EXPECT_EQ(TextToUInt32(L"4294967296"), UINT32_MAX);
    EXPECT_EQ(TextToInt64(L"-9223372036854775808"), INT64_MIN);
    EXPECT_EQ(TextToUInt64(L"18446744073709551616", 10, &end), UINT64_MAX);
    EXPECT_TRUE(end.overflow);
    EXPECT_EQ(TextToDouble(L"  -1.5e3,7", &end), -1500.0);
    EXPECT_EQ(end.length, 8u);
    EXPECT_EQ(TextToDouble(L"none", &end), 0.0);
    EXPECT_EQ(end.length, 0u);
}

} // namespace
