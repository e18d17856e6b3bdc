#include "common/errorhandling/results.h"
#include "common/helpers/modulepaths.h"
#include "common/helpers/strings.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TEST(Strings, TrimsTheRequestedEnds)
{
    const auto trimmed = [](std::wstring text, unsigned ends) {
        TrimChar(text, L'x', ends);
        return text;
    };
    EXPECT_EQ(trimmed(L"xxaxbxx", TextStart), L"axbxx");
    EXPECT_EQ(trimmed(L"xxaxbxx", TextEnd), L"xxaxb");
    EXPECT_EQ(trimmed(L"xxaxbxx", BothTextEnds), L"axb");
    EXPECT_EQ(trimmed(L"xxx", TextEnd), L"");
    EXPECT_EQ(trimmed(L"xxx", BothTextEnds), L"");
    EXPECT_EQ(Trim(L"\t a\tb \r\n"), L"a\tb");
    EXPECT_EQ(Trim(L" \r\n"), L"");
}

TEST(Strings, SplitsAtEachDelimiter)
{
    EXPECT_THAT(SplitString(L"a,,b;", L",;"), ElementsAre(L"a", L"", L"b", L""));
    EXPECT_THAT(SplitString(L"a,,b;", L",;", SplitSkipEmpty), ElementsAre(L"a", L"b"));
    EXPECT_THAT(SplitString(L"", L","), ElementsAre(L""));
    EXPECT_THAT(SplitString(L"", L",", SplitSkipEmpty), ElementsAre());
}

TEST(Strings, ReplacementsAreNotSearchedAgain)
{
    std::wstring text = L"aaaa!";
    EXPECT_EQ(ReplaceAll(text, L"aa", L"aaa"), 2u);
    EXPECT_EQ(text, L"aaaaaa!");
    EXPECT_EQ(ReplaceAll(text, L"", L"x"), 0u);
    EXPECT_EQ(ReplaceAll(text, L"a", L""), 6u);
    EXPECT_EQ(text, L"!");
}

TEST(Strings, ANumberIsTheWholeText)
{
    const struct {
        const wchar_t* text;
        bool parsed;
        LONG value;
    } cases[] = {{L"0", true, 0},           {L"-12", true, -12},
                 {L"0x1F", true, 31},       {L"2147483647", true, 2147483647},
                 {L"2147483648", false, 7}, {L"0xFFFFFFFF", false, 7},
                 {L"12 apples", false, 7},  {L"", false, 7}};
    for (const auto& [text, parsed, expected] : cases) {
        LONG value = 7;
        EXPECT_EQ(TryParseLong(text, &value), parsed) << testing::PrintToString(text);
        EXPECT_EQ(value, expected) << testing::PrintToString(text);
    }
}

TEST(Strings, TheEndOfAShorterTextIsAnError)
{
    EXPECT_EQ(StringLeft(L"abc", 5), L"abc");
    EXPECT_EQ(StringRight(L"abc", 2), L"bc");
    EXPECT_THROW(StringRight(L"abc", 4), HRX);
    EXPECT_EQ(to_lower_invariant(L"ÄB1"), L"äb1");
}

TEST(ModulePaths, NameTheRunningProgram)
{
    EXPECT_TRUE(IsMainExecutable(GetCurrentModule()));
    EXPECT_EQ(GetModuleName(), L"test_foundation");
    EXPECT_EQ(GetModuleFolder() + GetModuleName(), GetModulePath());
    EXPECT_TRUE(GetModuleFolder().ends_with(L'\\'));
}

} // namespace
