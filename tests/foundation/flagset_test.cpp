#include "common/helpers/flagset.h"

#include <gtest/gtest.h>

namespace {

constexpr FlagName Styles[] = {{L"ShowLines", 1}, {L"FullRow", 4}, {L"None", 0}};

TEST(FlagSet, TakesNamesAndNumbers)
{
    const struct {
        const wchar_t* text;
        bool ignoreCase;
        bool recognised;
        uint32_t value;
    } cases[] = {
        {L"ShowLines, FullRow", false, true, 5},
        {L"FullRow 0x100,,", false, true, 0x104},
        {L"fullrow", true, true, 4},
        {L"fullrow", false, false, 77},
        {L"FullRow 12abc Other", false, true, 4},
        {L"0", false, false, 77},
        {L"None", false, true, 0},
        {L" , ", false, false, 77},
    };
    for (const auto& [text, ignoreCase, recognised, expected] : cases) {
        uint32_t value = 77;
        EXPECT_EQ(ParseFlagSet(text, Styles, &value, ignoreCase), recognised) << testing::PrintToString(text);
        EXPECT_EQ(value, expected) << testing::PrintToString(text);
        EXPECT_EQ(ParseFlagSet(text, Styles, nullptr, ignoreCase), recognised);
    }
}

} // namespace
