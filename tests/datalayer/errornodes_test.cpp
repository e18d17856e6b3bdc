#include "general/datalayer/errornodes.h"

#include "common/errorhandling/errortext.h"

#include <gtest/gtest.h>

namespace {

constexpr uint32_t OwnNames = CompareWithoutTopName | CompareOwnNames;

HVNodePtr MakeTree(const wchar_t* text, std::initializer_list<const wchar_t*> children)
{
    HVNodePtr node = make_node(nullptr);
    node.SetStringAttribute(L"Text", text);
    for (const wchar_t* name : children)
        node.AddChild(make_node(name));
    return node;
}

TEST(ErrorNodes, HoldCodeAndText)
{
    const HVNodePtr node = ErrorToNode(E_FAIL, L"Instance");
    EXPECT_EQ(node.GetName(), L"Instance");
    EXPECT_EQ(node.GetType(), L"ErrorInfo");
    EXPECT_EQ(node.GetLongAttribute(L"ErrorCode"), E_FAIL);
    EXPECT_TRUE(node.GetStringAttribute(L"ErrorSerialized").starts_with(L"0x80004005 "));
    EXPECT_FALSE(ErrorToNode(S_FALSE).HasAttribute(L"ErrorSerialized"));

    const HRES error = SetErrorInfoFromHResultWithText(E_ACCESSDENIED, L" (in its own words)");
    SetErrorInfoFromHResultWithText(E_ACCESSDENIED, L" (of another failure)");
    EXPECT_EQ(ErrorToNode(error).GetStringAttribute(L"ErrorSerialized"), FormatErrorText(error));
    EXPECT_EQ(GetThreadErrorText(E_ACCESSDENIED), ErrorText(E_ACCESSDENIED).Format()); // the error object is cleared
}

TEST(ErrorNodes, AreComparedAsAsked)
{
    const HVNodePtr tree = MakeTree(L"Text", {L"a", L"b"});
    EXPECT_TRUE(NodesEqual(tree, tree.Clone(), 0));
    EXPECT_FALSE(NodesEqual(tree, MakeTree(L"Text", {L"a", L"b"}), 0));
    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"Text", {L"a", L"b"}), OwnNames));
    EXPECT_FALSE(NodesEqual(tree, MakeTree(L"Text", {L"a", L"c"}), OwnNames));
    EXPECT_FALSE(NodesEqual(tree, MakeTree(L"Text", {L"a"}), OwnNames));
    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"Text", {L"a"}), OwnNames | CompareWithoutChildren));

    EXPECT_FALSE(NodesEqual(tree, MakeTree(L"Text", {L"b", L"a"}), OwnNames));
    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"Text", {L"b", L"a"}), OwnNames | CompareAnyChildOrder));

    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"Text", {L"x", L"y"}), CompareWithoutTopName | CompareByPosition));

    EXPECT_FALSE(NodesEqual(tree, MakeTree(L"TEXT", {L"a", L"b"}), OwnNames));
    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"TEXT", {L"a", L"b"}), OwnNames | CompareTextsNoCase));
    EXPECT_TRUE(NodesEqual(tree, MakeTree(L"Other", {L"a", L"b"}), OwnNames | CompareWithoutAttributes));

    HVNodePtr narrow = tree.Clone();
    narrow.SetAttributeRaw(L"Text", HVValueType::Utf8String, "tEXT", 5);
    EXPECT_FALSE(NodesEqual(tree, narrow, 0));
    EXPECT_TRUE(NodesEqual(tree, narrow, CompareTextsNoCase));
    HVNodePtr more = tree.Clone();
    more.SetLongAttribute(L"#1", 1);
    EXPECT_FALSE(NodesEqual(tree, more, 0));
    EXPECT_TRUE(NodesEqual(tree, more, CompareWithoutHashAttributes));
}

} // namespace
