#include "general/datalayer/hvnode.h"

#include "general/componentslib/objectmodel/componentsmodule.h"
#include "general/datalayer/hvnodeptr.h"
#include "platform/text.h"

#include <gtest/gtest.h>

#include <atomic>
#include <barrier>
#include <ctime>
#include <deque>
#include <thread>

namespace {

using Names = std::vector<std::wstring>;

HRESULT CreationError(const wchar_t* name)
{
    HVNodePtr node;
    return CreateHVNode(name, nullptr, node.ReleaseForOut());
}

Names ChildNames(const HVNodePtr& node)
{
    Names names;
    node.ForEachChild([&](HVNodePtr& child) { names.push_back(child.GetName()); });
    return names;
}

TEST(HVNode, NamesAndPaths)
{
    const HVNodePtr node = make_node(LR"(\a\b\c)", L"Crate");
    EXPECT_EQ(node.GetName(), L"c");
    EXPECT_EQ(node.GetName(NodeNameKind::ParentPath), LR"(\a\b)");
    EXPECT_EQ(node.GetFullPath(), LR"(\a\b\c)");
    EXPECT_EQ(node.GetType(), L"Crate");
    EXPECT_FALSE(node.GetParent());

    EXPECT_EQ(make_node(L"").GetFullPath(), L"\\");
    EXPECT_EQ(make_node(nullptr).GetName().size(), 36u);
    EXPECT_EQ(make_node(LR"(\a\\b)").GetFullPath(), LR"(\a\b)");
    const std::wstring longest = LR"(\a)" + std::wstring(300, L'x');
    EXPECT_EQ(make_node(longest).GetFullPath(), longest);

    for (const wchar_t* path : {L"\\", LR"(\a\)", LR"(a\b)"})
        EXPECT_EQ(CreationError(path), HVNODE_E_INVALID_PATH) << Utf8FromWide(path);
    std::wstring endless;
    for (int i = 0; i < 100'000; ++i)
        endless += LR"(\a)";
    EXPECT_EQ(CreationError(endless.c_str()), HVNODE_E_INVALID_PATH);
}

TEST(HVNode, TextsAreGivenOutWhole)
{
    const HVNodePtr node = make_node(L"name");
    wchar_t buffer[5] = L"----";
    uint32_t length = 0;
    EXPECT_EQ(node.Get()->GetName(NodeNameKind::OwnName, nullptr, &length), S_OK);
    EXPECT_EQ(length, 5u);
    length = 4;
    EXPECT_EQ(node.Get()->GetName(NodeNameKind::OwnName, buffer, &length), HVNODE_E_SHORT_BUFFER);
    EXPECT_EQ(length, 5u);
    EXPECT_STREQ(buffer, L"----");
    EXPECT_EQ(node.Get()->GetName(NodeNameKind::OwnName, buffer, &length), S_OK);
    EXPECT_STREQ(buffer, L"name");
    EXPECT_EQ(node.Get()->GetName(NodeNameKind::OwnName, buffer, nullptr), E_POINTER);
    EXPECT_EQ(node.Get()->GetName(NodeNameKind(7), buffer, &length), E_INVALIDARG);
}

TEST(HVNode, ChildrenTakeTheirParentsPath)
{
    const HVNodePtr parent = make_node(L"x");
    HVNodePtr child = make_node(L"y");
    child.AddChild(make_node(L"z"));
    HVNodePtr(parent).AddChild(child);
    const HVNodePtr grandchild = child.GetChild(L"z");
    EXPECT_EQ(grandchild.GetFullPath(), LR"(\x\y\z)");
    EXPECT_EQ(grandchild.GetParent(), child);

    child.SetName(NodeNameKind::OwnName, L"renamed");
    EXPECT_EQ(parent.GetChild(L"renamed"), child);
    EXPECT_FALSE(parent.GetChild(L"y"));
    EXPECT_EQ(grandchild.GetFullPath(), LR"(\x\renamed\z)");

    HVNodePtr(parent).RemoveChild(child);
    EXPECT_FALSE(child.GetParent());
    EXPECT_EQ(grandchild.GetFullPath(), LR"(\x\renamed\z)");
    child.SetName(NodeNameKind::ParentPath, L"\\");
    EXPECT_EQ(grandchild.GetFullPath(), LR"(\renamed\z)");
}

TEST(HVNode, RefusesWhatWouldBreakTheTree)
{
    HVNodePtr top = make_node(L"top");
    HVNodePtr first = make_node(L"first");
    HVNodePtr second = make_node(L"second");
    top.AddChild(first);
    top.AddChild(second);
    first.AddChild(make_node(L"below"));
    HVNodePtr below = first.GetChild(L"below");

    HVNodePtr twin = make_node(L"first");
    EXPECT_EQ(top.Get()->AddChild(twin.Get()), HVNODE_E_NAME_EXISTS);
    EXPECT_FALSE(twin.GetParent());
    EXPECT_EQ(second.Get()->AddChild(first.Get()), HVNODE_E_HAS_PARENT);
    EXPECT_EQ(below.Get()->AddChild(top.Get()), HVNODE_E_HAS_PARENT);
    EXPECT_EQ(twin.Get()->AddChild(twin.Get()), HVNODE_E_HAS_PARENT);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::OwnName, L"first"), HVNODE_E_NAME_EXISTS);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::OwnName, LR"(a\b)"), HVNODE_E_INVALID_PATH);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::ParentPath, LR"(\other)"), HVNODE_E_PARENT_PATH);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::FullPath, LR"(\other\second)"), HVNODE_E_PARENT_PATH);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::ParentPath, LR"(\top)"), S_OK);
    EXPECT_EQ(second.Get()->SetName(NodeNameKind::FullPath, LR"(\top\third)"), S_OK);
    EXPECT_EQ(first.Get()->RemoveChild(second.Get()), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(top.Get()->RemoveChildByIndex(2), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(ChildNames(top), (Names{L"first", L"third"}));
}

TEST(HVNode, ManyChildrenStayInOrderAndAreFoundByName)
{
    HVNodePtr parent = make_node(L"parent");
    const auto name = [](int i) { return FormatText(L"child %d", i * 7919 % 1000); };
    for (int i = 0; i < 1000; ++i)
        parent.AddChild(make_node(name(i)));
    for (int i = 0; i < 1000; i += 2) {
        parent.GetChild(name(i + 1), true).SetName(NodeNameKind::OwnName, FormatText(L"renamed %d", i));
        parent.RemoveChild(parent.GetChild(name(i), true));
    }
    ASSERT_EQ(parent.GetChildCount(), 500u);
    for (int i = 0; i < 1000; i += 2) {
        EXPECT_FALSE(parent.GetChild(name(i)));
        EXPECT_FALSE(parent.GetChild(name(i + 1)));
        EXPECT_EQ(parent.GetChild(FormatText(L"renamed %d", i), true), parent.GetChildByIndex(uint32_t(i) / 2));
    }
    parent.RemoveAllChildren();
    EXPECT_EQ(parent.GetChildCount(), 0u);
    const HVNodePtr again = make_node(L"renamed 0");
    parent.AddChild(again);
    EXPECT_EQ(parent.GetChild(L"renamed 0"), again);
}

TEST(HVNode, ManyChildrenAreRemovedSoon)
{
    HVNodePtr parent = make_node(L"parent");
    std::deque<HVNodePtr> expected;
    const auto add = [&](int number) {
        expected.push_back(make_node(std::to_wstring(number)));
        parent.AddChild(expected.back());
    };
    for (int i = 0; i < 100'000; ++i)
        add(i);
    const std::clock_t start = std::clock();
    for (int i = 0; i < 60'000; ++i) {
        parent.RemoveChild(expected.front());
        expected.pop_front();
        if (i % 3 == 0) {
            parent.RemoveChild(expected.back());
            expected.pop_back();
        }
        if (i % 10 == 0)
            add(100'000 + i);
        if (i % 1000 == 0) {
            const auto place = expected.begin() + i % 7919;
            parent.RemoveChild(*place);
            expected.erase(place);
        }
    }
    EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC);
    const std::vector<HVNodePtr> children = parent.GetChildren();
    EXPECT_TRUE(std::equal(children.begin(), children.end(), expected.begin(), expected.end()));
}

TEST(HVNode, ChildrenOutliveTheirParent)
{
    HVNodePtr child = make_node(L"child");
    {
        HVNodePtr parent = make_node(L"parent");
        parent.AddChild(child);
    }
    EXPECT_FALSE(child.GetParent());
    EXPECT_EQ(child.GetFullPath(), LR"(\parent\child)");
    child.SetName(NodeNameKind::OwnName, L"alone");
}

TEST(HVNode, AttributesAreCheckedReplacedAndSorted)
{
    HVNodePtr node = make_node(L"node");
    node.SetLongAttribute(L"b", 1);
    node.SetLongAttribute(L"ab", 2);
    node.SetLongAttribute(L"B", 3);
    node.SetStringAttribute(L"b", L"text");
    EXPECT_EQ(node.GetAttributeNames(), (Names{L"B", L"ab", L"b"}));
    EXPECT_EQ(node.GetStringAttribute(L"b"), L"text");
    uint32_t length = 0;
    EXPECT_EQ(node.Get()->GetAttributeNames(nullptr, &length), S_OK);
    EXPECT_EQ(length, 7u);

    EXPECT_EQ(node.Get()->SetAttribute(L"b", HVValueType::Utf16String, L"x", 4),
              HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
    EXPECT_EQ(node.Get()->SetAttribute(L"b", 9, L"x", 4), HVNODE_E_VALUE_TYPE);
    EXPECT_EQ(node.GetStringAttribute(L"b"), L"text");

    char buffer[8];
    uint32_t size = 3;
    EXPECT_EQ(node.Get()->GetAttribute(L"ab", nullptr, buffer, &size, nullptr), HVNODE_E_SHORT_BUFFER);
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(node.Get()->GetAttribute(L"ab", nullptr, buffer, nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(node.Get()->GetAttribute(L"none", nullptr, nullptr, nullptr, nullptr), HVNODE_E_NOT_FOUND);
}

TEST(HVNode, ManyAttributesInAnyOrder)
{
    HVNodePtr node = make_node(L"node");
    const auto name = [](int i) { return FormatText(L"%04d", i * 7919 % 1000); };
    for (int round = 0; round < 3; ++round)
        for (int i = 0; i < 1000; ++i)
            node.SetStringAttribute(name(i), std::wstring(size_t(round + i % 5), L'x'));
    for (int i = 0; i < 1000; i += 2)
        node.RemoveAttribute(name(i), true);
    for (int i = 0; i < 1000; ++i)
        EXPECT_EQ(node.HasAttribute(name(i)), i % 2 == 1);
    const Names names = node.GetAttributeNames();
    EXPECT_EQ(names.size(), 500u);
    EXPECT_TRUE(std::is_sorted(names.begin(), names.end()));
    EXPECT_EQ(node.GetStringAttribute(name(3)), L"xxxxx");
    for (const std::wstring& each : names)
        node.RemoveAttribute(each, true);
    node.SetLongAttribute(L"first again", 1);
    EXPECT_EQ(node.GetLongAttribute(L"first again"), 1);
}

TEST(HVNode, SettingAnAttributeFlagsIt)
{
    HVNodePtr node = make_node(L"node");
    BOOL set = TRUE;
    EXPECT_EQ(node.Get()->GetAttributeFlag(nullptr, &set), S_OK);
    EXPECT_FALSE(set);
    EXPECT_EQ(node.Get()->GetAttributeFlag(L"a", &set), HVNODE_E_NOT_FOUND);
    EXPECT_EQ(node.Get()->SetAttributeFlag(L"a", TRUE), S_OK);
    node.SetLongAttribute(L"a", 1);
    node.SetLongAttribute(L"b", 1);
    EXPECT_EQ(node.Get()->SetAttributeFlag(nullptr, FALSE), S_OK);
    EXPECT_EQ(node.Get()->GetAttributeFlag(nullptr, &set), S_OK);
    EXPECT_FALSE(set);
    node.SetLongAttribute(L"b", 1);
    std::wstring names;
    EXPECT_TRUE(GetFlaggedAttributeNamesText(node.Clone(), names).Succeeded());
    EXPECT_EQ(names, L"b");
    EXPECT_EQ(node.Get()->SetAttributeFlag(L"c", TRUE), HVNODE_E_NOT_FOUND);
}

TEST(HVNode, ClonesShareNothingThatChanges)
{
    HVNodePtr top = make_node(L"top", L"Type");
    HVNodePtr source = make_node(L"source");
    top.AddChild(source);
    source.SetLongAttribute(L"a", 1);
    source.AddChild(make_node(L"child"));
    source.GetChild(L"child").AddChild(make_node(L"grandchild"));

    HVNodePtr copy = source.Clone();
    EXPECT_FALSE(copy.GetParent());
    EXPECT_EQ(copy.GetFullPath(), LR"(\top\source)");
    EXPECT_EQ(copy.GetChild(L"child", true).GetChild(L"grandchild", true).GetFullPath(),
              LR"(\top\source\child\grandchild)");
    source.SetLongAttribute(L"a", 2);
    EXPECT_EQ(copy.GetLongAttribute(L"a"), 1);
    copy.RemoveAttribute(nullptr);
    EXPECT_EQ(source.GetLongAttribute(L"a"), 2);

    EXPECT_EQ(source.Clone(0).GetChildCount(), 0u);
    EXPECT_EQ(source.Clone(1).GetChild(L"child", true).GetChildCount(), 0u);
    EXPECT_EQ(source.Clone(-1).GetChild(L"child", true).GetChildCount(), 1u);
}

TEST(HVNode, IsAComponentOfItsModule)
{
    HVNodePtr node;
    ASSERT_EQ(GetModuleObject()->CreateInstance(HVNodeComponentId, IHVNode::InterfaceId,
                                                reinterpret_cast<void**>(node.ReleaseForOut())),
              S_OK);
    EXPECT_EQ(node.GetName().size(), 36u);
    EXPECT_EQ(node.GetType(), L"");
}

// For the thread sanitizer: nodes are moved, renamed, read, cloned and written concurrently.
TEST(HVNode, AnyThreadMayUseAnyNode)
{
    HVNodePtr top = make_node(L"top");
    std::vector<HVNodePtr> parents;
    for (int i = 0; i < 3; ++i) {
        parents.push_back(make_node(FormatText(L"parent %d", i)));
        top.AddChild(parents.back());
    }
    HVNodePtr wanderer = make_node(L"wanderer");
    std::atomic<int> moves{0};
    std::vector<std::thread> threads;
    for (int number = 0; number < 4; ++number) {
        threads.emplace_back([&, number] {
            HVNodePtr shared = wanderer;
            for (int i = 0; i < 2000; ++i) {
                HVNodePtr& parent = parents[size_t(i + number) % parents.size()];
                if (parent.Get()->AddChild(shared.Get()) == S_OK) {
                    ++moves;
                    parent.RemoveChild(shared);
                }
                shared.Get()->SetName(NodeNameKind::OwnName, FormatText(L"wanderer %d", i % 3).c_str());
                parents[0].Get()->SetName(NodeNameKind::OwnName, FormatText(L"parent 0%d", i % 3).c_str());
                shared.SetLongAttribute(L"value", i);
                HVNodePtr copy = top.Clone();
                copy.GetChildByIndex(0, true).SetLongAttribute(L"value", i);
                EXPECT_TRUE(shared.GetFullPath().find(L"wanderer") != std::wstring::npos);
                shared.GetParent();
            }
        });
    }
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_GT(moves, 0);
    EXPECT_EQ(top.GetChildCount(), 3u);
}

TEST(HVNode, OfTwoNodesAddedToEachOtherOneIsRefused)
{
    HVNodePtr nodes[2];
    HRESULT results[2];
    std::barrier together(2);
    const auto add = [&](size_t own) {
        for (int round = 0; round < 2000; ++round) {
            nodes[own] = make_node(L"node");
            together.arrive_and_wait();
            results[own] = nodes[own].Get()->AddChild(nodes[1 - own].Get());
            together.arrive_and_wait();
            EXPECT_TRUE(results[0] != S_OK || results[1] != S_OK);
            together.arrive_and_wait();
        }
    };
    std::thread other(add, 1);
    add(0);
    other.join();
}

// A parent is destroyed while its children query it.
TEST(HVNode, ParentsMayDieAtAnyMoment)
{
    for (int round = 0; round < 200; ++round) {
        HVNodePtr child = make_node(L"child");
        HVNodePtr parent = make_node(L"parent");
        parent.AddChild(child);
        std::thread asks([&] {
            while (child.GetParent())
                child.SetName(NodeNameKind::OwnName, round % 2 ? L"odd" : L"even");
        });
        parent.Release();
        asks.join();
    }
}

} // namespace
