#include "general/datalayer/hvnodeptr.h"

#include <gtest/gtest.h>

namespace {

template <class Action>
HRESULT ErrorOf(Action&& action)
{
    try {
        action();
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

uint32_t References(const HVNodePtr& node)
{
    node.Get()->AddRef();
    return node.Get()->Release();
}

TEST(HVNodePtr, OwnsOneReference)
{
    HVNodePtr node = make_node(L"a");
    HVNodePtr copy = node;
    EXPECT_EQ(References(node), 2u);
    copy = std::move(copy);
    copy.Assign(node.Get());
    EXPECT_EQ(References(node), 2u);
    const HVNodePtr moved = std::move(copy);
    EXPECT_FALSE(copy);
    EXPECT_EQ(References(moved), 2u);
    IHVNode* raw = node.Detach();
    EXPECT_FALSE(node);
    EXPECT_EQ(References(moved), 2u);
    node = HVNodePtr(raw, true);
    EXPECT_EQ(References(moved), 2u);
    node.Release();
    EXPECT_EQ(References(moved), 1u);
}

TEST(HVNodePtr, AnEmptyPointerHasNoTextsAndFailsOtherwise)
{
    const HVNodePtr none;
    EXPECT_EQ(none.GetName(), L"");
    EXPECT_EQ(none.GetType(), L"");
    EXPECT_TRUE(none.GetAttributeNames().empty());
    EXPECT_EQ(ErrorOf([&] { none.GetChildCount(); }), E_POINTER);
    EXPECT_EQ(ErrorOf([&] { HVNodePtr().SetLongAttribute(L"a", 1); }), E_POINTER);
    EXPECT_EQ(ErrorOf([&] { IsAbsoluteNodePath(nullptr); }), E_POINTER);
}

TEST(HVNodePtr, ReadsWithDefaults)
{
    HVNodePtr node = make_node(L"a");
    node.SetStringAttribute(L"Text", L"17");
    node.SetAttributeRaw(L"Nothing", HVValueType::Empty, nullptr, 0);
    node.SetGuidAttribute(L"Guid", HVNodeComponentId);

    EXPECT_EQ(node.GetLongAttribute(L"Text"), 17);
    EXPECT_EQ(node.GetULongAttributeOr(L"Text", 5), 17u);
    for (const wchar_t* absent : {L"Missing", L"Nothing"}) {
        EXPECT_EQ(node.GetULongAttributeOr(absent, 5), 5u);
        EXPECT_TRUE(node.GetBoolAttributeOr(absent, true));
        EXPECT_EQ(node.GetStringAttributeOrDefault(absent, L"default"), L"default");
    }
    EXPECT_EQ(ErrorOf([&] { node.GetULongAttributeOr(L"Guid", 5); }), HVNODE_E_CONVERSION);
    EXPECT_EQ(ErrorOf([&] { node.GetLongAttribute(L"Missing"); }), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(node.GetGuidAttribute(L"Guid"), HVNodeComponentId);
    EXPECT_FALSE(node.GetOptionalULongLongAttribute(L"Missing"));

    int32_t number = 3;
    std::wstring text = L"old";
    EXPECT_FALSE(node.TryGetLongAttribute(L"Missing", number));
    EXPECT_EQ(number, 3);
    EXPECT_FALSE(node.TryGetStringAttribute(L"Missing", text));
    EXPECT_EQ(text, L"");
    EXPECT_EQ(ErrorOf([&] { node.RemoveAttribute(L"Missing"); }), S_OK);
    EXPECT_EQ(ErrorOf([&] { node.RemoveAttribute(L"Missing", true); }), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(ErrorOf([&] { node.GetChild(L"Missing", true); }), HVNODE_E_NOT_FOUND);
}

TEST(HVNodePtr, ReadsWhatIsLongerThanTheFirstBuffer)
{
    const std::wstring text(300, L'x');
    HVNodePtr node = make_node(text, text);
    node.SetStringAttribute(text, text);
    std::vector<std::byte> bytes;
    EXPECT_EQ(node.GetName(), text);
    EXPECT_EQ(node.GetType(), text);
    EXPECT_EQ(node.GetAttributeNames().at(0), text);
    EXPECT_EQ(node.GetStringAttribute(text), text);
    EXPECT_TRUE(node.GetRawAttribute(text, bytes, nullptr));
    EXPECT_EQ(bytes.size(), 301 * sizeof(wchar_t));
}

TEST(HVNodePtr, Lists)
{
    HVNodePtr node = make_node(L"a");
    for (const std::vector<std::wstring>& texts :
         {std::vector<std::wstring>{L"x", L"", L"y"}, std::vector<std::wstring>{L""}, std::vector<std::wstring>{}}) {
        std::vector<std::wstring> read{L"old"};
        node.SetStringListAttribute(L"Texts", texts.data(), texts.size());
        EXPECT_TRUE(node.GetStringListAttribute(L"Texts", read));
        EXPECT_EQ(read, texts);
    }
    const std::vector<int32_t> numbers{1, -2, 3};
    std::vector<int32_t> read;
    node.SetLongListAttribute(L"Numbers", numbers.data(), numbers.size());
    EXPECT_TRUE(node.GetLongListAttribute(L"Numbers", read));
    EXPECT_EQ(read, numbers);
    EXPECT_FALSE(node.GetLongListAttribute(L"Missing", read));
}

TEST(HVNodePtr, CopiesAttributes)
{
    HVNodePtr source = make_node(L"source");
    HVNodePtr target = make_node(L"target");
    CopyAttributes(source, target);
    source.SetLongAttribute(L"a", 1);
    source.SetLongAttribute(L"", 2);
    target.SetStringAttribute(L"a", L"1");
    target.SetLongAttribute(L"kept", 3);

    std::vector<std::byte> scratch;
    bool changed = false;
    HVNodePtr::CopyAttributeIfChanged(source, L"a", target, L"a", scratch, &changed);
    EXPECT_TRUE(changed);
    HVNodePtr::CopyAttributeIfChanged(source, L"a", target, L"a", scratch, &changed);
    EXPECT_FALSE(changed);

    CopyAttributes(source, target);
    EXPECT_EQ(target.GetLongAttribute(L"kept"), 3);
    ReplaceAttributes(source, target);
    EXPECT_FALSE(target.HasAttribute(L"kept"));
    ReplaceAttributes(target, target);
    EXPECT_EQ(target.GetLongAttribute(L"a"), 1);
}

} // namespace
