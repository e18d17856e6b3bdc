#include "tests/zri/loader/loaderfixture.h"

using namespace ZRILibrary;
using testing::IsSubstring;
using zri::signals::emit_signal;

namespace {

// Has a slot "take" for each kind of arguments, and writes down what it gets.
class Receiver {
public:
    Receiver()
    {
        using Text = std::wstring;
        Accept<Text>(), Accept<int32_t>(), Accept<int64_t>(), Accept<bool>(), Accept<HVNodePtr>(), Accept<ItemPtr>();
        Accept<int32_t, int32_t>(), Accept<Text, int32_t>(), Accept<Text, bool>(), Accept<Text, Text>();
        Accept<Text, Text, bool>(), Accept<Text, ItemPtr>(), Accept<std::vector<Text>>();
    }

    std::wstring received;

private:
    template <class... Args>
    void Accept()
    {
        m_signalObject.add_slot(make_slot<&Receiver::Take<Args...>>(L"take").template for_class<Receiver>());
    }

    template <class... Args>
    void Take(const Args&... arguments)
    {
        ((received += Describe(arguments) + L";"), ...);
    }

    static std::wstring Describe(const std::wstring& text) { return L"'" + text + L"'"; }
    static std::wstring Describe(int32_t number) { return std::to_wstring(number); }
    static std::wstring Describe(int64_t number) { return std::to_wstring(number) + L"L"; }
    static std::wstring Describe(bool flag) { return flag ? L"true" : L"false"; }
    static std::wstring Describe(const HVNodePtr& node) { return L"page " + get_string_attribute(node, L"page"); }
    static std::wstring Describe(const ItemPtr& item) { return L"item " + item->props.text; }
    static std::wstring Describe(const std::vector<std::wstring>& texts)
    {
        return texts.front() + L".." + texts.back();
    }

    SignalObject m_signalObject{this, L"Receiver"};
};

class LayoutConnections : public LoaderFixture {
protected:
    LayoutConnections() { context.mainWindow = &mainWindow; }

    void Raise(const std::wstring& path, const std::wstring& signal = L"onclick") { emit_signal(&At(path), signal); }

    Receiver mainWindow;
};

TEST_F(LayoutConnections, PassTypedArguments)
{
    const std::pair<std::string, std::wstring> cases[] = {
        {R"(<params page="p"/>)", L"page p;"},
        {R"(<params t="string" value="s"/>)", L"'s';"},
        {R"(<params t="int" value="-3"/>)", L"-3;"},
        {R"(<params t="int64" value="5000000000"/>)", L"5000000000L;"},
        {R"(<params t="bool" value="2"/>)", L"true;"},
        {R"(<params t="int,int" value=" 5, 0x10"/>)", L"5;16;"},
        {R"(<params t="string,int" value="[a|-1]"/>)", L"'a';-1;"},
        {R"(<params t="string,bool" value="[a|0]"/>)", L"'a';false;"},
        {R"(<params t="string,string" value="[a]"/>)", L"'a';'';"},
        {R"(<params t="string,string,bool" value="[a|b|1]"/>)", L"'a';'b';true;"},
        {R"(<params t="string_list" value="[a|b|c]"/>)", L"a..c;"},
        {R"(<params t="item" value="i"/>)", L"item i;"},
        {R"(<params t="string,item" value="s"><item value="i"/></params>)", L"'s';item i;"},
        {R"(<params t="string,item" value="s"/>)", L""},
        {R"(<params t="list"><a t="unknown"/><b t="int" value="1"/></params>)", L"1;"},
    };
    for (const auto& [params, expected] : cases) {
        LoadItems(R"(<layout><a><onclick action="take" target="main_window">)" + params + "</onclick></a></layout>");
        Raise(L"a");
        EXPECT_EQ(std::exchange(mainWindow.received, {}), expected) << params;
    }
}

TEST_F(LayoutConnections, HaveAShortForm)
{
    LoadItems(R"(<layout><a onclick="action:show:2:ignored"/><b onhover="action:show"/></layout>)");
    connect_signal(owner.get(), L"show", &mainWindow, L"take");
    Raise(L"a");
    EXPECT_EQ(mainWindow.received, L"page 2;");
    EXPECT_TRUE(At(L"a").active);
    EXPECT_FALSE(At(L"b").active || At(L"b").hover_item);
}

TEST_F(LayoutConnections, NameTheirEndsByRelation)
{
    LoadItems(R"(<layout><plain/><outer control.type="zri_control"><inner control.type="zri_control">
        <a onclick.action="hit"/>
        <b onclick.action="hit" onclick.target="parent"/>
        <c onclick.action="hit" onclick.target="parent.parent"/>
        <d onclick.action="hit" onclick.target="parent.parent.parent"/>
        <e onclick.action="hit" onclick.target="\plain"/>
        <f onclick.action="hit" onclick.target="outer/inner"/>
        <g connections.onclick.action="hit" connections.onclick.target="item"/>
        </inner></outer></layout>)");
    void* const inner = At(L"inner").window_control.get();
    const std::pair<const wchar_t*, void*> cases[] = {{L"a", inner},         {L"b", At(L"outer").window_control.get()},
                                                      {L"c", owner.get()},   {L"d", &mainWindow},
                                                      {L"e", &At(L"plain")}, {L"f", inner},
                                                      {L"g", &At(L"g")}};
    for (const auto& [name, target] : cases) {
        SignalSpy<> hits(target, L"hit");
        Raise(name);
        EXPECT_EQ(hits.count, 1) << testing::PrintToString(name);
    }
}

TEST_F(LayoutConnections, BelongToThePageWhenAnItemIsLoadedWithoutAnOwner)
{
    Receiver page;
    context.page = &page;
    const std::wstring path = folder.Write("item.xml", R"(<layout><a>
        <onclick action="take" target="\"><params t="int" value="7"/></onclick>
    </a></layout>)");

    ZriLoader loader(context);
    const ItemPtr direct = ZRItem::make_named();
    ASSERT_EQ(loader.load_into_item(direct, path, L"", true), S_OK);
    const ItemPtr referenced = loader.load_item_from_path(L"file://" + path);
    for (const ItemPtr& item : {direct, referenced})
        emit_signal(item->find_child(L"a").get(), L"onclick");
    EXPECT_EQ(page.received, L"7;7;");
    EXPECT_TRUE(loader.context().ownerAddresses.empty());
}

TEST_F(LayoutConnections, FormChainsAndGroups)
{
    LoadItems(R"(<layout><a/></layout><connections>
        <start t="action">
            <first action="take" target="main_window"><params t="string" value="1"/></first>
            <second action="take" target="main_window"><params t="string" value="2"/></second>
        </start>
        <group><one t="action"/><two action="other" target="a"/></group></connections>)");
    emit_signal(owner.get(), L"start");
    EXPECT_EQ(mainWindow.received, L"'1';'2';");

    SignalSpy<> one(owner.get(), L"one");
    SignalSpy<> other(&At(L"a"), L"other");
    emit_signal(owner.get(), L"group");
    EXPECT_EQ(one.count, 1);
    EXPECT_EQ(other.count, 1);
}

TEST_F(LayoutConnections, KeepTheirDeliveryOptions)
{
    LoadItems(R"(<layout><a><onclick action="x" options.post="1"/></a></layout><connections>
        <start t="action"><later action="take" target="main_window" options.post="1">
            <params t="int" value="1"/></later></start></connections>)");
    EXPECT_TRUE(zri::signals::get_signal_options(&At(L"a"), L"onclick").post);
    emit_signal(owner.get(), L"start");
    EXPECT_EQ(mainWindow.received, L"");
    RunPending();
    EXPECT_EQ(mainWindow.received, L"1;");
}

TEST_F(LayoutConnections, FailTheDocumentWithoutBothEnds)
{
    EXPECT_PRED_FORMAT2(IsSubstring, L"Couldn`t find source object\nobject name: 'ghost'\nsignal name: 'go'",
                        ErrorOf(R"(<layout><a/></layout><connections><go t="action" source="ghost"/></connections>)"));
    EXPECT_PRED_FORMAT2(IsSubstring, L"Couldn`t find target object\nobject name: 'page'\nsignal name: 'onclick'",
                        ErrorOf(R"(<layout><a><onclick t="action" target="page"/></a></layout>)"));
}

} // namespace
