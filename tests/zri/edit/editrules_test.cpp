#include "common/zri/controls/simpleeditctrl/editvalidation.h"
#include "tests/zri/support/layoutfixture.h"

using namespace ZRILibrary;

namespace {

using EditChecks = LayoutFixture;

// "valid", or the message of the refusal and its correction.
std::wstring Verdict(const std::string& properties, const std::wstring& text)
{
    EditRules rules;
    rules.read(ParseShortNode("<props " + properties + "/>"));
    const std::optional<EditRefusal> refusal = rules.check(text);
    if (!refusal)
        return L"valid";
    return refusal->message + (refusal->correction ? L" -> " + *refusal->correction : L"");
}

TEST_F(EditChecks, JudgeTexts)
{
    const std::string integer = R"(input_format="INTEGER" )";
    const std::string bounded = integer + R"(min_value="1" max_value="10" )";
    const std::string corrected = bounded + R"(auto_correct="1")";
    const std::string real = R"(input_format="DOUBLE" min_value="1" max_value="10")";
    const std::string digits = R"(input_format="REGEX" regexp=" \d+ " )";
    const std::wstring between = L"Enter a value between 1 and 10.";
    const std::wstring empty = L"The value cannot be empty.";
    const std::wstring invalid = L"The value you specified is not valid.";
    const std::tuple<std::string, std::wstring, std::wstring> cases[] = {
        {"", L"", L"valid"},
        {R"(allow_empty_value="0")", L"", empty},
        {integer, L" +12", L"valid"},
        {integer, L"1e3", L""},
        {integer, L"99999999999999999999", L""},
        {integer + R"(max_value="10")", L"", L"valid"},
        {integer + R"(max_value="10")", L"11", L"Enter a value between -9223372036854775808 and 10."},
        {bounded, L"10", L"valid"},
        {bounded, L"0", between},
        {bounded, L"", empty},
        {bounded + R"(validation_error_text="No")", L"0", L"No"},
        {corrected, L"20", between + L" -> 10"},
        {corrected, L"0", between + L" -> 1"},
        {corrected, L"", empty + L" -> 1"},
        {corrected, L"abc", between},
        {real, L"1.5", L"valid"},
        {real, L"10.5", between},
        {real, L"nan", between},
        {digits, L"123", L"valid"},
        {digits, L"12a", invalid},
        {digits, L"", invalid},
    };
    for (const auto& [properties, text, verdict] : cases)
        EXPECT_EQ(Verdict(properties, text), verdict) << properties << " with " << text.c_str();
}

TEST_F(EditChecks, SkipAPatternThatDoesNotCompile)
{
    EXPECT_FALSE(EditPattern(L"[a"));
    EXPECT_FALSE(EditPattern(std::wstring(100'000, L'(')));
    EXPECT_EQ(Verdict(R"(input_format="REGEX" regexp="(")", L"text"), L"valid");
    EXPECT_EQ(CountLogged(L"edit regex error: "), 3u);
}

TEST_F(EditChecks, MatchTextsOfAnyLength)
{
    const std::wstring megabyte(1 << 20, L'a');
    EXPECT_EQ(EditPattern(L"[a-z ]*").match(megabyte), EditPattern::Match::Yes);
    EXPECT_EQ(EditPattern(L"(a+)+b").match(megabyte), EditPattern::Match::No);
    EXPECT_EQ(EditPattern(L"(a)*\\1").match(megabyte.substr(0, 500)), EditPattern::Match::Yes);
    EXPECT_EQ(CountLogged(L"edit: regex match failed"), 0u);
}

TEST_F(EditChecks, GiveUpWhatWouldOverflowOrHang)
{
    const std::wstring megabyte(1 << 20, L'a');
    EXPECT_EQ(EditPattern(L"(a)*\\1").match(megabyte), EditPattern::Match::GivenUp);
    EXPECT_EQ(EditPattern(L"((a)\\2*)+b").match(megabyte.substr(0, 60)), EditPattern::Match::GivenUp);
    EXPECT_TRUE(EditPattern(L"a+").remove_from(megabyte) == megabyte);
    EXPECT_EQ(CountLogged(L"edit: regex match failed"), 3u);
}

TEST_F(EditChecks, RemoveUntilNoMatchIsLeft)
{
    EXPECT_EQ(EditPattern(L"ab").remove_from(L"1aabb2"), L"12");
    EXPECT_EQ(EditPattern(L"x*").remove_from(L"axb"), L"ab");
    EXPECT_EQ(EditPattern(L"\\D").remove_from(std::wstring(200'000, L'a') + L"1"), L"1");
}

} // namespace
