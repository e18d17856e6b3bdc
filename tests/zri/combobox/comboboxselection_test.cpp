#include "common/zri/controls/combobox/comboboxselection.h"

#include "common/zri/markup/layout_nodes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

using namespace ZRILibrary;

TEST(ComboboxSelection, ATextIsSplitAtCommasOutsideTheChoices)
{
    const ComboboxChoices choices{{L"1", L"Smith, John"}, {L"2", L"Smith"}, {L"3", L"a,b,c"}};
    const std::pair<const wchar_t*, SelectedTexts> cases[] = {
        {L"", {}},
        {L" Smith ,, Kiwi,", {L"Smith", L"Kiwi"}},
        {L"Smith, John, Smith", {L"Smith, John", L"Smith"}},
        {L"Smith, Johnson,a,b,a,b,c", {L"Smith", L"Johnson", L"a", L"b", L"a,b,c"}},
    };
    for (const auto& [text, texts] : cases)
        EXPECT_EQ(split_selection(text, choices), texts) << text;
}

// One node is written again and again, as when a value is stored, loaded and changed.
TEST(ComboboxSelection, ANodeGivesBackWhatWasWritten)
{
    std::mt19937 random(1);
    const auto below = [&](size_t limit) { return random() % limit; };
    const auto invent = [&](std::wstring_view letters) {
        std::wstring text(below(3), L'\0');
        std::ranges::generate(text, [&] { return letters[below(letters.size())]; });
        return text;
    };
    for (int round = 0; round < 20'000; ++round) {
        ComboboxChoices choices(below(5));
        for (ComboboxChoice& choice : choices)
            choice = {invent(L"123"), invent(L"ab,")};
        HVNodePtr node = make_node(nullptr);
        for (int change = 0; change < 3; ++change) {
            const bool checkable = below(2);
            SelectedTexts texts(checkable ? below(4) : below(2));
            for (std::wstring& text : texts)
                text = below(2) && !choices.empty() ? choices[below(choices.size())].text : L"free" + invent(L"ab,");
            write_selection(node, texts, choices);
            ASSERT_EQ(read_selection(node, choices, checkable).value_or(SelectedTexts()), texts) << round;
        }
    }
}

} // namespace
