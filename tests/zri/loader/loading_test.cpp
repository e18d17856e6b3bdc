#include "common/zri/graphics/fonts.h"
#include "common/zri/graphics/image_holder.h"
#include "common/zri/items/item_names.h"
#include "common/zri/layouts/layout.h"
#include "tests/foundation/maxseverity.h"
#include "tests/zri/loader/loaderfixture.h"

#define QT_NO_KEYWORDS // "signals" is a namespace here
#include <QBuffer>
#include <QImage>

using namespace ZRILibrary;
using testing::IsSubstring;

namespace {

std::vector<LONG> Sides(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom};
}

std::wstring ChildNames(const ZRItem& item)
{
    std::wstring names;
    for (size_t index = 0; index < item.child_count(); ++index)
        names += item.child_at(index)->name + L" ";
    return names;
}

std::string Png(int width, int height)
{
    QImage image(width, height, QImage::Format_ARGB32);
    image.fill(Qt::red);
    QBuffer buffer;
    image.save(&buffer, "PNG");
    return buffer.data().toStdString();
}

using ItemAttributes = LoaderFixture;

TEST_F(ItemAttributes, PlaceTheItemInTheOrderOfTheirNames)
{
    const std::pair<std::string, std::vector<LONG>> cases[] = {
        {R"(rect="10,20,100,30" pos="1,1" height="5")", {10, 20, 110, 50}},
        {R"(size="4,5" pos="10,20")", {10, 20, 14, 25}},
        {R"(width="0x10" size="-1,-1")", {0, 0, 16, -1}},
        {R"(pos="2147483647,0" width="2147483647")", {MaximumCoordinate, 0, 2 * MaximumCoordinate, 0}}};
    for (const auto& [attributes, expected] : cases) {
        LoadItems("<layout><a " + attributes + "/></layout>");
        EXPECT_EQ(Sides(At(L"a").rect()), expected) << attributes;
        EXPECT_EQ(Sides(At(L"a").layout.rect), expected) << attributes;
    }
}

TEST_F(ItemAttributes, ReadNamesNumbersAndBits)
{
    LoadItems(R"(<layout>
        <a class="text, frame" copy_options="image,text" animation="7" text_options="DT_WORDBREAK,DT_EDITCONTROL"
           drag="move" drop="insert add" visible="0" disable="3" pressed="2" focus_margin="4" color="#102030"
           margins="1,2,0,0" alignment="right,vcenter" layout.item.hstretch="1" layout.item.stretch="2"
           layout.item.row_span="0" customdata="text"><customdata key="5"/></a></layout>)");
    const ZRItem& item = At(L"a");
    EXPECT_EQ(class_names(item.get_class()), L"text,frame");
    EXPECT_EQ(item.copy_options, CopyOption::image | CopyOption::text);
    EXPECT_EQ(item.animation, 7);
    EXPECT_EQ(item.props.text_options, 0x2010u);
    EXPECT_EQ(item.drag_drop, DragDrop::move | DragDrop::insert | DragDrop::add);
    EXPECT_EQ(item.state, ZRItemState::disable);
    EXPECT_EQ(item.props.focus_margin, (Margins{4, 4, 4, 4}));
    EXPECT_EQ(item.props.color, RGB(0x10, 0x20, 0x30));
    EXPECT_EQ(item.layout.flags, layout_flag::left | layout_flag::right | layout_flag::vcenter);
    EXPECT_EQ(item.layout.hstretch, 2);
    EXPECT_EQ(item.layout.row_span, 1);
    EXPECT_EQ(item.customdata, L"text");
    EXPECT_EQ(get_int_attribute(item.data, L"key"), 5);
    EXPECT_FALSE(item.has_children());
}

TEST_F(ItemAttributes, DescribeSharedFonts)
{
    LoadItems(R"(<layout font.units="pt">
        <a class="text" value="Hello" font_name="Sans" font_size="12" font_bold="0"/>
        <same font_name="Sans" font_size="12pt"/>
        <scaled font_name="Sans" font_size="12px" font_bold="700"/>
        <nameless font_size="12"/></layout>)");
    EXPECT_EQ(describe_font(At(L"a").props.font), (FontDescription{.face_name = L"Sans", .height = -12}));
    EXPECT_EQ(At(L"same").props.font, At(L"a").props.font);
    EXPECT_EQ(describe_font(At(L"scaled").props.font),
              (FontDescription{.face_name = L"Sans", .height = -16, .weight = 700}));
    EXPECT_FALSE(At(L"nameless").props.font);
    EXPECT_GT(At(L"a").get_width(), 10); // finished
}

TEST_F(ItemAttributes, NameImagesInTheDocumentsFolder)
{
    folder.WriteBytes("pictures/red.png", Png(20, 10));
    folder.WriteBytes("pictures/damaged.png", Png(20, 10).substr(0, 50));
    LoadItems(R"(<layout images="pictures" images.gdiplus="1">
        <a class="picture" image="red.png"/><missing class="picture" image="none.png"/>
        <damaged class="picture" image="damaged.png"/>
        <panel background="red.png" arrow_keys_container="1"><x/></panel></layout>)");
    ASSERT_TRUE(At(L"a").props.image);
    EXPECT_TRUE(At(L"a").props.image->gdiplus_form());
    EXPECT_EQ(get_image_mode(), ImageMode::Bitmap);
    EXPECT_EQ(At(L"a").get_width(), 20);
    EXPECT_FALSE(At(L"missing").props.image || At(L"damaged").props.image);
    EXPECT_EQ(CountLogged(L"none.png"), 1u);
    EXPECT_EQ(CountLogged(L"damaged.png"), 1u);
    const Background& background = At(L"panel").children->get_background();
    EXPECT_EQ(background.image, At(L"a").props.image);
    EXPECT_EQ(Sides(background.rect), (std::vector<LONG>{0, 0, 20, 10}));
    EXPECT_TRUE(background.arrow_keys_container);
}

TEST_F(ItemAttributes, MayBeTypedValues)
{
    HVNodePtr node = ParseShortNode(R"(<a class="picture" font_name="Sans"/>)");
    const std::string png = Png(7, 3);
    node.SetAttributeRaw(L"value_bin", HVValueType::Binary, png.data(), png.size());
    node.SetLongAttribute(L"font_size", 9);
    node.SetBoolAttribute(L"active", true);
    const ItemPtr item = ZriLoader(context).load_item_from_node(node);
    EXPECT_EQ(item->get_width(), 7);
    EXPECT_EQ(describe_font(item->props.font).height, -12);
    EXPECT_TRUE(item->active);
}

using Templates = LoaderFixture;

TEST_F(Templates, ComeBeforeTheNodesOwnAttributesAndChildren)
{
    LoadItems(R"(
        <base value="base" flags="1" layout.type="row" layout.margins="1,2,3,4"><first/></base>
        <layout>
            <a template="/base" value="own" layout.type="column"><second loader.count="2"/><none loader.count="0"/></a>
            <self template="/layout/self"/>
        </layout>)");
    EXPECT_EQ(At(L"a").props.text, L"own");
    EXPECT_EQ(At(L"a").get_flags(), 1);
    EXPECT_EQ(ChildNames(At(L"a")), L"first second second ");
    EXPECT_EQ(Sides(At(L"a").children->get_layout()->margins_rect()), (std::vector<LONG>{1, 2, 3, 4}));
}

TEST_F(Templates, AreOverriddenByDefaultValuesToo)
{
    const char* const attributes[] = {
        R"(rect="0,100,80,30")", R"(rect="0,0,0,0")",       R"(pos="0,0")",          R"(frame_width="1")",
        R"(ellipse="0")",        R"(class="set")",          R"(flags="0")",          R"(focus_margin="0")",
        R"(clip="0")",           R"(text_options="0x120")", R"(transparency="255")",
    };
    for (const std::string attribute : attributes) {
        LoadItems(R"(
            <base class="frame" rect="10,10,80,30" frame_width="3" ellipse="1" flags="5" focus_margin="2" clip="1"
                  text_options="DT_CENTER" transparency="100" value="base" color="#FF0000"/>
            <layout><a template="/base" )" +
                  attribute + "/></layout>");
        const ZRItem& item = At(L"a");
        EXPECT_EQ(item.props.diff(item.loaded_props), 0) << attribute;
        EXPECT_EQ(item.props.focus_margin, item.loaded_props.focus_margin) << attribute;
        EXPECT_EQ(Sides(item.layout.rect), Sides(item.loaded_props.rect)) << attribute;
    }
}

TEST_F(Templates, AreFoundRelativeToTheirDocument)
{
    folder.Write("parts/leaf.xml", R"(<layout value="leaf"/>)");
    folder.Write("parts/box.xml", R"(<box><x template="file://../parts/leaf.xml"/><y/></box>)");
    LoadItems(R"(<rows><z/></rows><layout>
        <a template="file://parts/box.xml/box"/>
        <b items="file://parts/box.xml/box"/>
        <c items="rows"/></layout>)");
    EXPECT_EQ(At(L"a/x").props.text, L"leaf");
    EXPECT_EQ(ChildNames(At(L"b")), L"x y ");
    EXPECT_EQ(ChildNames(At(L"c")), L"z ");

    LoadItems(R"(<rows><z/></rows><layout items="rows"/>)");
    EXPECT_EQ(owner->get_items()->size(), 1u);
}

TEST_F(Templates, GiveStateItemsWhoseFailureIsIgnored)
{
    LoadItems(R"(<lit color="1,2,3"/><layout>
        <a onhover="/lit" ondisable="/absent" onclick.value="down"/></layout>)");
    EXPECT_EQ(At(L"a").hover_item->props.color, RGB(1, 2, 3));
    EXPECT_EQ(At(L"a").pressed_item->props.text, L"down");
    EXPECT_TRUE(At(L"a").active);
}

TEST_F(Templates, AreChangedByOnload)
{
    LoadItems(R"(
        <button><body><caption value="none"/><icon/></body><list layout.type="row" layout.margins="5"><old/></list>
            <onhover><caption value="hover"/></onhover></button>
        <layout><a template="/button" onload.icon.visible="0">
            <onload>
                <body><onload><caption value="Yes" onclick="action:clicked"/></onload></body>
                <list><new/></list>
                <unknown/>
                <onhover><caption value="Yes!"/></onhover>
            </onload></a></layout>)");
    EXPECT_EQ(At(L"a/caption").props.text, L"Yes");
    EXPECT_FALSE(At(L"a/icon").is_visible());
    EXPECT_EQ(ChildNames(At(L"a/list")), L"new ");
    EXPECT_EQ(At(L"a/list").children->get_layout()->margins_rect().left, 5);
    EXPECT_EQ(At(L"a").hover_item->find_child(L"caption")->props.text, L"Yes!");
    EXPECT_FALSE(At(L"a").onload_item);

    SignalSpy<> clicks(owner.get(), L"clicked");
    zri::signals::emit_signal(&At(L"a/caption"), L"onclick");
    EXPECT_EQ(clicks.count, 1);
}

TEST_F(Templates, GetAControlFromOnload)
{
    LoadItems(R"(<box><body><caption/></body></box>
        <layout><a template="/box"><onload><body control.type="zri_control"/></onload></a></layout>)");
    const ZRItem& body = At(L"a/body");
    ASSERT_TRUE(body.window_control);
    EXPECT_EQ(body.window_control->get_host_item().get(), &body);
    EXPECT_TRUE(body.window_control->get_items()->find_item(L"caption"));
}

TEST_F(Templates, CanBeLoadedLaterFromTheOpenDocument)
{
    const std::wstring path = folder.Write("t.xml", R"(<templates><row value="r"/><bad template="/no"/></templates>)");
    ZriLoader loader(context);
    ASSERT_EQ(loader.open_document(path), S_OK);
    EXPECT_EQ(loader.load_template_item(L"templates\\row")->props.text, L"r");
    EXPECT_EQ(loader.load_item_from_node(loader.get_node(L"\\templates\\row"))->name, L"row");
    EXPECT_FALSE(loader.load_template_item(L"templates\\bad"));
    EXPECT_EQ(ZriLoader().load_item_from_path(L"file://" + path + L"/templates/row")->name, L"row");
    loader.reset();
    EXPECT_FALSE(loader.get_node(L"templates"));
}

using TabOrder = LoaderFixture;

TEST_F(TabOrder, IsCollectedWithFullPaths)
{
    folder.Write("part.xml", R"(<layout><p/></layout><tabs p="/top"/>)");
    LoadItems(R"(<layout><panel><one next_item="two"/><two next_item="/x/y"/><part template="file://part.xml"/></panel>
        </layout><tabs a="b"><pair source="c" target="d"/><half source="e"/></tabs>)");
    EXPECT_EQ(tabOrder, (std::vector<TabOrderPair>{{L"panel/one", L"panel/two"},
                                                   {L"panel/two", L"/x/y"},
                                                   {L"panel/part/p", L"/top"},
                                                   {L"a", L"b"},
                                                   {L"c", L"d"}}));
}

// Supplies its own parts of the type "part", as composite controls do.
class Composite : public ZriControl {
public:
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"part" ? std::make_shared<ZriControl>() : nullptr;
    }
};

class CompositeProvider : public IZriChildControlFactory {
public:
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"zri_control" ? std::make_shared<Composite>() : nullptr;
    }
};

using HostedControls = LoaderFixture;

TEST_F(HostedControls, AreAskedFirstWhileTheirItemIsLoaded)
{
    providers->add(std::make_shared<CompositeProvider>());
    LoadItems(R"(<composite control.type="zri_control"/><layout>
        <direct><control t="zri_control"/><inside control.type="part"/></direct>
        <templated template="/composite"><inside control.type="part"/></templated>
        <outside control.type="part"/></layout>)");
    for (const std::wstring name : {L"direct", L"templated"}) {
        const ControlPtr control = At(name).window_control;
        ASSERT_TRUE(dynamic_cast<Composite*>(control.get()));
        EXPECT_EQ(control->get_items(), At(name).children);
        EXPECT_EQ(control->get_host_item().get(), &At(name));
        EXPECT_TRUE(At(name + L"/inside").window_control);
    }
    EXPECT_FALSE(At(L"outside").window_control);
}

TEST_F(HostedControls, GetTheirProperties)
{
    const std::string file = LocalPath(folder.Write("props.xml", R"(<edit size="3"/>)"));
    LoadItems(R"(<layout>
        <a control.type="zri_control"><control.props size="1"/></a>
        <b><control t="zri_control" size="2"/></b>
        <c control.type="zri_control" control.props="file://)" +
              file + R"(/edit"/><d control.type="zri_control" control.props="file://)" + file + R"("/></layout>)");
    const auto props = [&](const wchar_t* name) { return At(name).window_control->get_control_props(); };
    EXPECT_EQ(get_int_attribute(props(L"a"), L"size"), 1);
    EXPECT_EQ(get_int_attribute(props(L"b"), L"size"), 2);
    EXPECT_EQ(get_int_attribute(props(L"c"), L"size"), 3);
    EXPECT_EQ(get_int_attribute(props(L"d").GetChild(L"edit"), L"size"), 3);
}

TEST_F(HostedControls, KeepAPasswordOfTheLayoutOutOfTheLog)
{
    const MaxSeverity level(L"DBG3");
    LoadItems(R"(<layout><a control.type="edit.password"><p n="control.props" value="hunter2"/></a></layout>)");
    EXPECT_EQ(get_string_attribute(At(L"a").window_control->get_control_props(), L"value"), L"hunter2");
    EXPECT_GT(CountLogged(L"| DBG3"), 0u);
    EXPECT_EQ(CountLogged(L"hunter"), 0u);
}

using BadDocuments = LoaderFixture;

// Owns one control, and supplies it again and again.
class OwnerOfOne : public IZriChildControlFactory {
public:
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr&) override
    {
        return type == L"the_one" ? m_control : nullptr;
    }

private:
    const ControlPtr m_control = std::make_shared<ZriControl>();
};

// Each level uses the next one ten times.
std::string MultiplyingTemplates()
{
    std::string text = R"(<layout><a onhover="/t0"/></layout><t9/>)";
    for (int level = 0; level < 9; ++level) {
        const std::string name = "t" + std::to_string(level);
        text +=
            "<" + name + R"(><x loader.count="10" template="/t)" + std::to_string(level + 1) + "\"/></" + name + ">";
    }
    return text;
}

std::string TemplateChain(int length)
{
    std::string text = R"(<layout template="/t0"/><t)" + std::to_string(length) + "/>";
    for (int link = 0; link < length; ++link)
        text += "<t" + std::to_string(link) + R"( template="/t)" + std::to_string(link + 1) + "\"/>";
    return text;
}

// Every change hangs an item below that of the change before it.
std::string OnloadChain(int length)
{
    std::string text = "<layout><a><c0/><onload>";
    for (int link = 0; link < length; ++link) {
        const std::string name = "c" + std::to_string(link);
        text += "<" + name + "><c" + std::to_string(link + 1) + "/></" + name + ">";
    }
    return text + "</onload></a></layout>";
}

TEST_F(BadDocuments, FailWithOneLoggedErrorAndDoNotHarmTheNext)
{
    folder.Write("other.xml", R"(<layout template="file://main.xml"/>)");
    folder.WriteBytes("malformed.xml", "<nr><n n='layout'>");
    providers->add(std::make_shared<OwnerOfOne>());
    const std::pair<std::string, const wchar_t*> cases[] = {
        {"<other/>", L"no root item"},
        {R"(<layout><a template="/absent"/></layout>)", L"item node not found\n'/absent'"},
        {R"(<layout><a template="file://absent.xml"/></layout>)", L"load_external_item failed\n'file://absent.xml'"},
        {R"(<layout><a template="file://malformed.xml"/></layout>)", L"0x80040208"},
        {R"(<layout t="include" path="file://main.xml/layout"/>)", L"circular"},
        {R"(<a template="/b"/><b template="/a"/><layout template="/a"/>)", L"circular"},
        {R"(<layout><a><b items="/layout"/></a></layout>)", L"circular"},
        {R"(<layout><a onhover="/layout"/></layout>)", L"circular"},
        {R"(<layout template="file://other.xml"/>)", L"circular"},
        {R"(<layout><a control.type="the_one"><b control.type="the_one"/></a></layout>)", L"'the_one' has an item"},
        {TemplateChain(200), L"too deep"},
        {OnloadChain(3000), L"too deep"},
        {MultiplyingTemplates(), L"too large"},
        {R"(<layout><a loader.count="2000000000" control.type="zri_control"/></layout>)", L"too large"},
        {R"(<layout value=")" + std::string(1024 * 1024, 'x') + "\"/>", L"too large"},
    };
    for (const auto& [document, expected] : cases) {
        SCOPED_TRACE(document.substr(0, 200));
        const size_t logged = CountLogged(L"ZRI: loading");
        EXPECT_PRED_FORMAT2(IsSubstring, expected, ErrorOf(document));
        EXPECT_EQ(CountLogged(L"ZRI: loading"), logged + 1);
        EXPECT_EQ(ErrorOf(TemplateChain(20) + OnloadChain(20)), L"");
    }
}

// The author of several layouts must find the one with the mistake.
TEST_F(BadDocuments, AreNamedInTheErrorAndInTheLog)
{
    const std::string asTemplate = R"(<layout><a template="file://typo.xml"/></layout>)";
    const std::string asInclude = R"(<layout t="include" path="file://typo.xml/layout"/>)";
    const std::string doubledName = "<nr><n n='layout'><n n='x'/><n n='x'/></n></nr>";
    const std::string missingInclude = ExpandShortLayout(R"(<other t="include" path="file://absent.xml"/>)");
    const std::pair<std::string, std::string> cases[] = {
        {asTemplate, "<nr><n n='layout'>"},
        {asInclude, "<nr><n n='layout'>"},
        {asInclude, "<nr><n n='layout'/><b/></nr>"},
        {asInclude, doubledName},
        {asTemplate, missingInclude},
        {asTemplate, ExpandShortLayout(R"(<layout template="/absent"/>)")},
        {asTemplate, ExpandShortLayout(R"(<layout><onclick t="action" target="page"/></layout>)")}};
    for (const auto& [document, mistake] : cases) {
        SCOPED_TRACE(document + mistake);
        const std::wstring name = L"'" + DisplayPath(folder.WriteBytes("typo.xml", mistake)) + L"'";
        const size_t logged = CountLogged(name);
        EXPECT_PRED_FORMAT2(IsSubstring, name, ErrorOf(document));
        EXPECT_EQ(CountLogged(name), logged + 1);
    }
}

TEST_F(BadDocuments, AreLoggedWithUnknownNames)
{
    LoadItems(R"(<layout><a control.type="sliderr"/><b control.type="slider" class="frame,txet"/>
                 <c layout.type="flow" layout.direction="rihgt"/></layout>)");
    EXPECT_EQ(CountLogged(L"nknown "), 3u);
    const std::wstring file = DisplayPath(PathFromLocal((folder.Path() / "main.xml").string()));
    EXPECT_EQ(CountLogged(L"unknown control type 'sliderr': " + file), 1u);
    EXPECT_EQ(CountLogged(L"Unknown name 'txet' in 'class': " + file), 1u);
    EXPECT_EQ(CountLogged(L"Unknown name 'rihgt' in 'layout.direction': " + file), 1u);
}

// Each of these items lays out all that is below it. That must not double the work with each level.
TEST_F(BadDocuments, MayNestItemsThatTakeTheirSizeFromTheirChildren)
{
    std::string text = R"(<leaf loader.count="1000" size="5,5"/>)";
    for (int level = 0; level < 26; ++level)
        text = R"(<box calc_size="1" layout.type="column" layout.spacing="0">)" + text + "</box>";
    LoadItems("<layout>" + text + "</layout>");
    EXPECT_EQ(At(L"box").get_height(), 5 * 1000);
}

TEST_F(BadDocuments, AreReturnedAsAFailureWhenMissing)
{
    EXPECT_EQ(ZriLoader().load_into_item(ZRItem::make_named(), L"absent.xml", L"", true), E_FAIL);
    EXPECT_GT(CountLogged(L"absent.xml"), 0u);
}

TEST_F(BadDocuments, LoseTheChildrenOfAnItemThirtyLevelsDeep)
{
    std::string nested = R"(<last value="kept"><lost/></last>)";
    for (int level = 2; level < 30; ++level)
        nested = "<a>" + nested + "</a>";
    LoadItems("<layout>" + nested + "</layout>");
    EXPECT_EQ(At(L"last").props.text, L"kept");
    EXPECT_FALSE(At(L"last").has_children());
    EXPECT_EQ(CountLogged(L"ZRI: loader depth level overrun - 'last'"), 1u);
}

} // namespace
