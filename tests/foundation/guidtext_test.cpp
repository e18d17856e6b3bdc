#include "common/helpers/guidtext.h"

#include "common/errorhandling/results.h"

#include <gtest/gtest.h>

namespace {

constexpr GUID Id = "{51C3FBA2-85FE-036B-A0FF-1C61A5C0C585}"_guid;

TEST(GuidText, WritesFourLayouts)
{
    EXPECT_EQ(GuidToString(Id), L"{51C3FBA2-85FE-036B-A0FF-1C61A5C0C585}");
    EXPECT_EQ(GuidToString(Id, GuidTextDigits), L"51C3FBA285FE036BA0FF1C61A5C0C585");
    EXPECT_EQ(GuidToString(Id, GuidTextDashed), L"51C3FBA2-85FE-036B-A0FF-1C61A5C0C585");
    EXPECT_EQ(GuidToString(Id, GuidTextDashedLower), L"51c3fba2-85fe-036b-a0ff-1c61a5c0c585");
    EXPECT_THROW(GuidToString(Id, 4), HRX);
    EXPECT_NE(NewGuidString(), NewGuidString());
}

TEST(GuidText, ReadsWhatItWrites)
{
    for (int layout = GuidTextBraced; layout <= GuidTextDashedLower; ++layout)
        EXPECT_EQ(StringToGuid(GuidToString(Id, layout) + L" tail"), Id) << layout;

    GUID guid = Id;
    EXPECT_EQ(StringToGuid(nullptr, guid), E_INVALIDARG);
    for (const wchar_t* text : {L"", L"{51C3FBA285FE036BA0FF1C61A5C0C585}", L"51C3FBA2-85FE-036B-A0FF-1C61A5C0C5",
                                L"{51C3FBA2-85FE-036B-A0FF-1C61A5C0C5", L"51C3FBA2-85FE-036B-A0FF-1C61A5C0C5XY"})
        EXPECT_EQ(StringToGuid(text, guid), E_INVALIDARG) << testing::PrintToString(text);
    EXPECT_EQ(guid, Id);
    EXPECT_THROW(StringToGuid(std::wstring()), HRX);
}

} // namespace
