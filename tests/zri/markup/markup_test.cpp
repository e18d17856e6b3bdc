#include "common/helpers/paths.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/documents.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/markup/storage_reading.h"
#include "tests/zri/loader/layoutfolder.h"

#include <gtest/gtest.h>

using namespace ZRILibrary;

namespace {

std::vector<LONG> Sides(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom};
}

TEST(ValueParsers, ReadNumberLists)
{
    using Numbers = std::vector<int32_t>;
    EXPECT_EQ(parse_int_list(L"1, 2x-3"), (Numbers{1, 2, -3}));
    EXPECT_EQ(parse_int_list(L"5-3"), Numbers{-53});
    EXPECT_EQ(parse_int_list(L"-- 4"), Numbers{4});
    EXPECT_EQ(parse_int_list(L"99999999999999999999999"), Numbers{INT32_MAX});
    EXPECT_EQ(parse_point(L"10").x, 0);
    EXPECT_EQ(parse_size(L"10,20,30").cy, 20);

    EXPECT_EQ(Sides(parse_rect(L"1,,-2,")), (Numbers{1, 0, -2, 0}));
    EXPECT_EQ(Sides(parse_rect(L"1,2,3,4,5")), (Numbers{1, 2, 3, 4}));
    EXPECT_EQ(Sides(parse_rect(L"-4000000000,4000000000")), (Numbers{-MaximumCoordinate, MaximumCoordinate, 0, 0}));
    EXPECT_EQ(format_rect({1, 2, 11, 22}), L"1,2,10,20");
}

TEST(ValueParsers, ReadColorsAndFontSizes)
{
    const std::pair<const wchar_t*, COLORREF> colors[] = {
        {L"#0000FF", 0xFF0000}, {L"255,0,1", 0x0100FF}, {L"#00F", 0}, {L"256,-1", 0x00FF00}, {L"", 7}};
    for (const auto& [text, expected] : colors)
        EXPECT_EQ(parse_color(text, 7), expected) << testing::PrintToString(text);

    const std::tuple<const wchar_t*, FontUnit, int32_t> sizes[] = {
        {L"10", FontUnit::Pixels, 13},  {L"10.5", FontUnit::Pixels, 14}, {L"12pt", FontUnit::Pixels, 12},
        {L"9px", FontUnit::Points, 12}, {L"10", FontUnit::Points, 10},   {L"1e99", FontUnit::Pixels, MaximumFontSize},
        {L"nan", FontUnit::Pixels, 0}};
    for (const auto& [text, unit, expected] : sizes)
        EXPECT_EQ(parse_font_size(text, unit), expected) << testing::PrintToString(text);
}

TEST(ValueParsers, MatchDottedNames)
{
    for (const wchar_t* type : {L"edit", L"myform.edit", L"a.edit.password", L"edit.", L".edit"})
        EXPECT_TRUE(dotted_name_contains(type, L"edit")) << testing::PrintToString(type);
    for (const wchar_t* type : {L"", L"Edit", L"editor", L"rich_edit.x"})
        EXPECT_FALSE(dotted_name_contains(type, L"edit")) << testing::PrintToString(type);
    EXPECT_FALSE(dotted_name_contains(L"a.edit.password", L"edit.password"));
}

TEST(AttributeReaders, AreLenient)
{
    HVNodePtr node = ParseShortNode(R"(<a names="b, 0x10 unknown" word="wide" minus="-5" high="0x80000000"/>)");
    node.SetLongAttribute(L"typed", -7);
    EXPECT_EQ(get_int_attribute(node, L"minus"), -5);
    EXPECT_EQ(get_int_attribute(node, L"typed"), -7);
    EXPECT_EQ(get_int_attribute(node, L"high"), INT32_MIN);
    EXPECT_EQ(get_int_attribute(node, L"absent", 3), 3);
    EXPECT_EQ(get_int_attribute(nullptr, L"minus", 3), 3);
    EXPECT_EQ(get_string_attribute(node, L"typed"), L"-7");
    EXPECT_TRUE(get_bool_attribute(node, L"typed"));
    for (const wchar_t* const name : {L"absent", L"word"})
        EXPECT_TRUE(get_bool_attribute(node, name, true) && !get_bool_attribute(node, name));
    node.SetULongLongAttribute(L"pair", 0x5'0000'0009);
    EXPECT_EQ(get_pair_attribute(node, L"pair"), std::pair(9u, 5u));
    EXPECT_EQ(get_pair_attribute(node, L"absent", 1, 2), std::pair(1u, 2u));
    std::wstring text;
    EXPECT_TRUE(read_text_attribute(node, L"word", text));
    EXPECT_FALSE(read_text_attribute(node, L"absent", text));
    EXPECT_EQ(text, L"wide");

    constexpr FlagName table[] = {{L"a", 1}, {L"b", 2}};
    uint32_t flags = 99;
    EXPECT_FALSE(read_flags_attribute(node, L"absent", table, flags));
    EXPECT_EQ(flags, 99u);
    EXPECT_TRUE(read_flags_attribute(node, L"names", table, flags));
    EXPECT_EQ(flags, 0x12u);
    EXPECT_TRUE(read_flags_attribute(node, L"word", table, flags));
    EXPECT_EQ(flags, 0u);

    constexpr FlagName sides[] = {{L"both", 3}, {L"top", 2}, {L"left", 1}};
    EXPECT_EQ(flags_to_text(0x13, sides), L"left,top");
}

TEST(LayoutNodes, HaveRoles)
{
    const HVNodePtr node = ParseShortNode(R"(<a><onclick/><control.props/><go t="action"/><run action="x"/></a>)");
    EXPECT_FALSE(get_items_node(node));
    EXPECT_TRUE(has_connection_actions(node));
    EXPECT_FALSE(has_connection_actions(ParseShortNode(R"(<a><params action="x"/></a>)")));
    EXPECT_EQ(get_items_node(ParseShortNode("<a><b/><items><c/></items></a>")).GetName(), L"items");
}

TEST(LayoutNodes, ExpandDottedAttributes)
{
    HVNodePtr node = ParseShortNode(R"(<a b.other="1" c.kept="2" b.="3"/>)");
    node.SetLongAttribute(L"b..inner.value", 5);
    const HVNodePtr child = get_expanded_child(node, L"b");
    EXPECT_EQ(node.GetAttributeNames(), (std::vector<std::wstring>{L"b.", L"c.kept"}));
    uint16_t type = 0;
    EXPECT_TRUE(child.GetChild(L"inner").HasAttribute(L"value", &type, nullptr));
    EXPECT_EQ(type, HVValueType::Int32);

    std::wstring endless = L"b";
    for (int part = 0; part < 5000; ++part)
        endless += L".x";
    node.SetLongAttribute(endless, 1);
    EXPECT_THROW(get_expanded_child(node, L"b"), HRX);
}

TEST(References, AreSplitAndNormalized)
{
    const std::tuple<const wchar_t*, const wchar_t*, const wchar_t*, bool> cases[] = {
        {L"file://box.xml", L"box.xml", L"", true},
        {L"file://common/common.xml/error/text", L"common/common.xml", L"/error/text", true},
        {L"file://texts/a", L"texts/a", L"", true},
        {L"box.xml\\node", L"box.xml", L"\\node", false}};
    for (const auto& [text, file, nodePath, hasScheme] : cases) {
        const FileReference reference = split_file_reference(text);
        EXPECT_EQ(reference.file, file);
        EXPECT_EQ(reference.nodePath, nodePath);
        EXPECT_EQ(reference.hasScheme, hasScheme);
    }
    EXPECT_EQ(normalize_path(L"a/./b/../c"), L"a\\c");
    EXPECT_EQ(normalize_path(L"a/../../x"), L"..\\x");
    EXPECT_EQ(normalize_path(L"/a//b/"), L"\\a\\b");
}

TEST(Documents, IncludeNodesOfOtherFiles)
{
    const LayoutFolder folder;
    folder.Write("sub/inner.xml", R"(<parts><leaf value="deep"/></parts>)");
    folder.Write("sub/outer.xml", R"(<renamed t="include" path="file://inner.xml/parts/leaf"/>)");
    const LayoutDocumentPtr document = load_layout_document(folder.Write("main.xml", R"(
        <mine t="include" path="file://sub/outer.xml/renamed"/>
        <mine extra="1"/>
        <nothing t="include" path="file://sub/outer.xml/absent"/>
        <skipped t="include" path="missing.xml/node"/>)"));
    ASSERT_TRUE(document);
    EXPECT_EQ(document->find(L"/mine").GetFullPath(), L"\\mine");
    EXPECT_EQ(document->find(L"mine").GetAttributeNames(), (std::vector<std::wstring>{L"extra", L"value"}));
    EXPECT_FALSE(document->find(L"nothing") || document->find(L"skipped"));
}

TEST(Documents, FailForABadInclude)
{
    const LayoutFolder folder;
    folder.Write("good.xml", "<a/>");
    EXPECT_FALSE(load_layout_document(folder.Write("first.xml", R"(
        <a t="include" path="file://missing.xml/a"/><b t="include" path="file://good.xml/a"/>)")));
    folder.Write("ping.xml", R"(<a t="include" path="file://./pong.xml/a"/>)");
    EXPECT_FALSE(load_layout_document(folder.Write("pong.xml", R"(<a t="include" path="file://ping.xml/a"/>)")));
}

TEST(Documents, ComeFromFilesAndResourcesButNeverFromTheCurrentFolder)
{
    const LayoutFolder folder;
    const std::wstring planted = folder.Write("planted.xml", "<layout/>");
    const std::filesystem::path previous = std::filesystem::current_path();
    std::filesystem::current_path(folder.Path());
    std::string text;
    EXPECT_EQ(load_layout_text(L"planted.xml", text), E_FAIL);
    std::filesystem::current_path(previous);

    EXPECT_EQ(load_layout_text(planted, text), S_OK);
    EXPECT_EQ(load_layout_text(L"any\\folder\\ScrollBar.xml", text), S_OK);
    EXPECT_EQ(load_layout_text(GetFolderOfPath(planted), text), E_FAIL);
    EXPECT_EQ(load_layout_text(L"/dev/zero", text), S_OK);
    EXPECT_EQ(text, "");

    // The built-in layout does not stand in for a file that cannot be read.
    std::filesystem::create_symlink("nowhere", folder.Path() / "ScrollBar.xml");
    EXPECT_TRUE(FAILED(load_layout_text(PathFromLocal((folder.Path() / "ScrollBar.xml").string()), text)));
}

TEST(Documents, AreSharedOnlyInsideACacheScope)
{
    const LayoutFolder folder;
    const std::wstring path = folder.Write("a.xml", "<layout/>");
    EXPECT_NE(load_layout_document(path), load_layout_document(path));
    const DocumentCacheScope scope;
    EXPECT_EQ(load_layout_document(path), load_layout_document(path));
}

TEST(Documents, ChooseTheirRoot)
{
    const std::tuple<const char*, const wchar_t*, const wchar_t*> cases[] = {
        {"<layout/><items/>", L"", L"items"},
        {"<layout/><m.xml><layout><items/></layout></m.xml>", L"", L"m.xml\\layout\\items"},
        {"<layout/><box><layout/></box>", L"box", L"box\\layout"},
        {"<layout/>", L"box", L""}};
    for (const auto& [text, nodePath, expected] : cases)
        EXPECT_EQ(LayoutDocument(parse_xml_nodes(ExpandShortLayout(text))).resolve_root_path(nodePath, L"m.xml"),
                  expected);
}

TEST(Documents, MergeNodesOfTheSamePath)
{
    const LayoutDocument document(parse_xml_nodes(ExpandShortLayout(R"(
        <a t="first" kept="1" changed="1"><x kept="1"/></a>
        <a changed="2"><x added="2"/><y/></a>
        <deep n="\b\c\d" t="last" value="3"/>)")));
    const auto number = [&](const wchar_t* path, const wchar_t* name) {
        return get_int_attribute(document.find(path), name);
    };
    EXPECT_EQ(document.find(L"a").GetType(), L"first");
    EXPECT_EQ(number(L"a", L"kept"), 1);
    EXPECT_EQ(number(L"a", L"changed"), 2);
    EXPECT_EQ(number(L"a/x", L"kept"), 1);
    EXPECT_EQ(number(L"a/x", L"added"), 2);
    EXPECT_EQ(document.find(L"a/y").GetFullPath(), L"\\a\\y");
    EXPECT_EQ(number(L"b/c/d", L"value"), 3);
    EXPECT_EQ(document.find(L"b/c/d").GetType(), L"last");
}

TEST(AppConfig, HoldsAllTopLevelNodesOfAFile)
{
    constexpr uint32_t count = 250; // more than one batch of the storage
    std::string text;
    for (uint32_t i = 0; i < count; ++i)
        text += "<n" + std::to_string(i) + "><child/></n" + std::to_string(i) + ">";
    const LayoutFolder folder;
    const HVNodePtr config = load_app_config_file(folder.Write("app.hvconf", text), 0);
    ASSERT_TRUE(config);
    EXPECT_EQ(config.GetName(), L"AppConfig");
    EXPECT_EQ(config.GetChildCount(), count);
    EXPECT_TRUE(config.GetChild(L"n249").GetChild(L"child"));
    EXPECT_FALSE(load_app_config_file(folder.WriteBytes("empty.hvconf", "<nr/>"), 0));
    EXPECT_FALSE(load_app_config_file(folder.WriteBytes("malformed.hvconf", "<nr><n"), 0));
}

} // namespace
