#include "general/datalayer/nodedump.h"

#include "general/datalayer/nodepaths.h"
#include "platform/text.h"

#include <gtest/gtest.h>

namespace {

HVNodePtr MakeProfile()
{
    HVNodePtr top = make_node(L"top", L"List");
    HVNodePtr profile = make_node(L"profile", L"Profile");
    top.AddChild(profile);
    top.SetStringAttribute(L"Memo", L"secret");
    profile.SetStringAttribute(L"Alias", L"secret");
    profile.SetLongAttribute(L"Memo", 4711);
    profile.SetStringAttribute(L"Name", L"public");
    return top;
}

TEST(NodeDump, ShowsTheElementUnderAHeader)
{
    HVNodePtr node = make_node(L"Box");
    node.AddChild(make_node(L"Item"));
    EXPECT_EQ(HVNodeDump(HVNodePtr()).ToString(), L"HVNode[<null>]");
    EXPECT_EQ(HVNodeDump(node).ToString(),
              FormatText(L"HVNode[0x%p]:\r\n\t<n n=\"\\Box\">\r\n\t\t<n n=\"Item\"/>\r\n\t</n>", node.Get()));
    EXPECT_EQ(HVNodeDump(node, false).ToString(), FormatText(L"HVNode[0x%p]:\r\n\t<n n=\"\\Box\"/>", node.Get()));
    TextStream stream;
    HVNodeDumpToString(stream << L"Config: ", node);
    EXPECT_EQ(stream.Text(), L"Config: " + HVNodeDump(node).ToString());
}

TEST(NodeDump, HidesTheValuesOfNamedAttributes)
{
    const HiddenNodeAttributesMasker masker(L" Profile : Alias , Remark;;*::Memo");
    const HVNodePtr top = MakeProfile();
    const HVNodePtr profile = top.GetChild(L"profile");
    for (const HVNodePtr& masked :
         {masker.Apply(top, AllNodeLevels).GetChild(L"profile", true), masker.Apply(profile, AllNodeLevels)}) {
        EXPECT_EQ(masked.GetStringAttribute(L"Alias"), L"********");
        EXPECT_EQ(masked.GetStringAttribute(L"Memo"), L"********");
        EXPECT_EQ(masked.GetStringAttribute(L"Name"), L"public");
    }
    EXPECT_EQ(masker.Apply(top, 0).GetChildCount(), 0u);
    EXPECT_EQ(profile.GetLongAttribute(L"Memo"), 4711);

    const HVNodePtr harmless = make_node(L"Alias", L"List");
    EXPECT_EQ(masker.Apply(harmless, AllNodeLevels), harmless);
    EXPECT_EQ(HiddenNodeAttributesMasker(L"").Apply(top, AllNodeLevels), top);
    for (const wchar_t* malformed : {L"Profile", L"Profile:", L"a:b:c"})
        EXPECT_THROW(HiddenNodeAttributesMasker{malformed}, HRX);
}

TEST(NodePaths, CommonPrefixEndsAtWholeNames)
{
    const struct {
        const wchar_t* first;
        const wchar_t* second;
        size_t length;
        const wchar_t* firstRest;
        const wchar_t* secondRest;
    } paths[] = {
        {LR"(\a)", LR"(\a\b)", 2, L"", L"b"},
        {LR"(\a\b)", LR"(\a\c)", 2, L"b", L"c"},
        {LR"(\a\b)", LR"(\a\b)", 4, L"", L""},
        {LR"(\ab)", LR"(\a)", 1, L"ab", L"a"},
        {LR"(\a\b\c)", LR"(\a\b\d\e)", 4, L"c", LR"(d\e)"},
        {L"\\", LR"(\a)", 1, L"", L"a"},
    };
    for (const auto& [first, second, length, firstRest, secondRest] : paths) {
        const CommonNodePath common = CommonNodePathPrefix(first, second);
        EXPECT_EQ(common.length, length) << Utf8FromWide(first);
        EXPECT_EQ(common.firstRest, firstRest);
        EXPECT_EQ(common.secondRest, secondRest);
    }
}

TEST(NodePaths, FindsNodesAboveAndBelow)
{
    HVNodePtr top = make_node(L"a");
    top.AddChild(make_node(L"b"));
    top.AddChild(make_node(L"c"));
    const HVNodePtr b = top.GetChild(L"b");
    HVNodePtr(b).AddChild(make_node(L"d"));
    const HVNodePtr d = b.GetChild(L"d");

    EXPECT_EQ(FindNodeByPath(top, LR"(\a\b\d)"), d);
    EXPECT_EQ(FindNodeByPath(top, LR"(b\d)"), d);
    EXPECT_EQ(FindNodeByPath(d, LR"(\a\c)"), top.GetChild(L"c"));
    EXPECT_EQ(FindNodeByPath(b, LR"(\a\b\d)", FindBelowBaseOnly), d);
    EXPECT_FALSE(FindNodeByPath(d, LR"(\a\c)", FindBelowBaseOnly));
    EXPECT_FALSE(FindNodeByPath(top, LR"(\x)"));
    EXPECT_FALSE(FindNodeByPath(top, L"x"));
    EXPECT_THROW(FindNodeByPath(top, L"x", FindMustExist), HRX);
}

} // namespace
