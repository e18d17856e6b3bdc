// Property sets, lists, copies and searches, on items that no window shows.

#include "common/zri/layouts/layout.h"
#include "common/zri/zri_utils.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using namespace ZRILibrary;

// Builds "a(b c) d". A name that begins with '-' is hidden, with '!' disabled, with '#' a window slot.
void Fill(ZRItemList& list, std::wstring_view& text)
{
    while (!text.empty() && text.front() != L')') {
        const size_t length = std::min(text.find_first_of(L" ()"), text.size());
        const ItemPtr item = list.add_new_item(std::wstring(text.substr(0, length)));
        item->set_raw_state(ZRItemState::visible, text.front() != L'-');
        item->set_raw_state(ZRItemState::disable, text.front() == L'!');
        item->set_class(text.front() == L'#' ? ItemClass::window_slot : ItemClass::set);
        text.remove_prefix(length);
        if (text.starts_with(L'(')) {
            text.remove_prefix(1);
            Fill(item->ensure_children(), text);
            text.remove_prefix(1);
        }
        text.remove_prefix(text.starts_with(L' ') ? 1 : 0);
    }
}

ItemListPtr Tree(std::wstring_view text)
{
    ItemListPtr list = ZRItemList::make_shared();
    Fill(*list, text);
    return list;
}

std::wstring Names(const std::vector<ItemPtr>& items)
{
    std::wstring names;
    for (const ItemPtr& item : items)
        names += (names.empty() ? L"" : L" ") + item->name;
    return names;
}

std::array<LONG, 4> Edges(const RECT& rect)
{
    return {rect.left, rect.top, rect.right, rect.bottom};
}

ZRItemProps FilledProps()
{
    ZRItemProps props;
    props.rect = {10, 20, 40, 60};
    props.color = 5;
    props.text_options = DT_CENTER;
    props.flags = 3;
    props.item_class = ItemClass::shape;
    props.angle = 90;
    props.transparency = 7;
    props.ellipse = true;
    return props;
}

TEST(ItemProps, EmptyValuesAreCopiedOnlyOnRequest)
{
    ZRItemProps filled = FilledProps();
    filled.text = L"text";
    filled.angle = 0; // these two have no empty value
    filled.transparency = 255;
    ZRItemProps target = filled;
    ZRItemProps().assign(target, CopyOption::full);
    EXPECT_EQ(target.diff(filled), 0);
    ZRItemProps().assign(target, CopyOption::full | CopyOption::empty);
    EXPECT_EQ(target.diff({}), 0);
}

TEST(ItemProps, EachMaskCopiesItsOwnGroup)
{
    const ZRItemProps source = FilledProps();
    const std::pair<uint16_t, uint16_t> changedByMask[] = {
        {CopyOption::image, 0},
        {CopyOption::text, CopyOption::text | CopyOption::color},
        {CopyOption::item_class, CopyOption::item_class},
        {CopyOption::pos, CopyOption::pos},
        {CopyOption::size, CopyOption::size},
        {CopyOption::color, CopyOption::color},
        {CopyOption::transparency, CopyOption::transparency | CopyOption::image},
        {CopyOption::image | CopyOption::empty, CopyOption::transparency | CopyOption::image},
        {CopyOption::angle, CopyOption::angle},
        {CopyOption::frame, CopyOption::frame},
        {CopyOption::flags, CopyOption::flags},
    };
    for (const auto& [mask, changed] : changedByMask) {
        ZRItemProps target;
        source.assign(target, mask);
        EXPECT_EQ(target.diff({}), changed) << mask;
    }
}

TEST(ItemProps, APictureThatBecomesAShapeLosesItsImageName)
{
    ZRItemProps picture;
    picture.text = L"logo.png";
    picture.item_class = ItemClass::picture;
    FilledProps().assign(picture, CopyOption::item_class);
    EXPECT_EQ(picture.text, L"");
}

TEST(ItemList, HoldsAnItemOnceAndIgnoresIndicesOutside)
{
    const ItemListPtr list = Tree(L"a b c(inner)");
    const ItemPtr b = list->at(1);
    EXPECT_FALSE(list->add(b));
    EXPECT_FALSE(list->add(nullptr));
    EXPECT_FALSE(list->at(3));
    EXPECT_EQ(list->remove_at(3), S_FALSE);
    EXPECT_FALSE(list->remove_by_name(L"inner"));
    list->insert(ZRItem::make_named(L"last"), 100);
    list->insert(ZRItem::make_named(L"first"), 0);
    EXPECT_EQ(list->replace(b, ZRItem::make_named(L"new")), b);
    EXPECT_EQ(list->remove(b), E_FAIL);
    EXPECT_EQ(list->remove(list->find_item(L"inner")), S_OK);
    EXPECT_EQ(Names(list->collect({})), L"first a new c last");

    // Leaving a second list does not make the first forget the item.
    EXPECT_TRUE(list->add(b));
    EXPECT_TRUE(Tree(L"other")->add(b));
    EXPECT_FALSE(list->add(b));
}

TEST(ItemList, ACallbackMayEmptyTheList)
{
    const ItemListPtr list = Tree(L"a b c");
    std::vector<ItemPtr> visited;
    list->for_each([&](const ItemPtr& item) {
        list->clear();
        visited.push_back(item);
    });
    EXPECT_EQ(Names(visited), L"a b c");
}

TEST(ItemList, ResizeRulesWorkAgainstTheBackgroundRectangle)
{
    const ItemListPtr list = Tree(L"panel(inside)");
    const ItemPtr panel = list->front();
    panel->layout = {.flags = layout_flag::size_x, .rect = {10, 10, 90, 40}, .margins = {}};
    panel->child_at(0)->set_layout_size({unset_size, 5});
    list->set_background({.rect = {0, 0, 100, 50}, .image = {}});

    const RECT view{0, 0, 160, 50};
    list->arrange(view, {.rect = view, .margins = {}});
    EXPECT_EQ(Edges(panel->rect()), Edges({10, 10, 150, 40}));
    EXPECT_EQ(Edges(panel->child_at(0)->rect()), Edges({10, 10, 150, 15}));
}

TEST(ItemList, MeasuringAddsTheMarginsAndPlacesNothing)
{
    const ItemListPtr list = Tree(L"a");
    list->front()->set_layout_size({30, 20});
    list->get_layout()->set_margins({1, 2, 3, 4});
    const ZRItemLayout owner;

    EXPECT_EQ(Edges(list->measure({}, owner)), Edges({0, 0, 34, 26}));
    EXPECT_EQ(list->front()->get_pos().x, 0);
    EXPECT_EQ(Edges(list->arrange({}, owner)), Edges({1, 2, 31, 22}));
    EXPECT_EQ(Edges(list->get_content_rect()), Edges({0, 0, 34, 26}));
}

TEST(ItemLookup, FollowsPaths)
{
    const ItemListPtr list = Tree(L"a(b(c) d) c -e(f) #slot(g)");
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        {L"c", L"a/b/c"},     {L"a/c", L"a/b/c"},  {L"\\a//b\\c/", L"a/b/c"},
        {L"a/../f", L"-e/f"}, {L"d/../b", L"a/b"}, {L"g", L"#slot/g"},
        {L"d/c", L""},        {L"a/f", L""},       {L"A", L""},
        {L"", L""},           {L"a/..", L""},
    };
    for (const auto& [path, found] : cases)
        EXPECT_EQ(get_item_path(list.get(), list->find_by_path(path)), found) << path;

    // A plain search tests the item alone; the cyclic one does not enter hidden items.
    EXPECT_TRUE(list->find_by_path(L"f", FindFlag::visible));
    EXPECT_FALSE(list->find_by_path(L"f", FindFlag::visible | FindFlag::cyclic));
}

TEST(ItemLookup, WalksInOrderAndAlwaysEnds)
{
    using namespace FindFlag;
    const struct {
        const wchar_t* start;
        uint32_t flags;
        const wchar_t* offered;
    } cases[] = {
        {L"", descend, L"a b c d -e f !g h #slot"},
        {L"", descend | reverse, L"#slot h !g f -e d c b a"},
        {L"c", descend, L"d -e f !g h #slot a b"},
        {L"d", descend | reverse, L"c b a #slot h !g f -e"},
        {L"c", descend | visible | enabled, L"d #slot a b"},
        {L"d", descend | no_wrap, L"-e f !g h #slot"},
        {L"d", descend | no_wrap | reverse, L"c b a"},
        {L"b", no_wrap, L"d"},
        {L"d", no_wrap | reverse, L"b"},
        {L"a", 0, L"-e !g #slot"},
        {L"f", descend | visible | enabled, L"#slot a b c d #slot"}, // never meets its start again
        {L"", descend | focusable, L""},
    };
    const ItemListPtr list = Tree(L"a(b(c) d) -e(f) !g(h) #slot(i)");
    for (const auto& [start, flags, offered] : cases) {
        std::vector<ItemPtr> items;
        find_item_params params{.item = list->find_item(start), .flags = flags};
        const auto refuse = [&](const ItemPtr& item) {
            items.push_back(item);
            return false;
        };
        EXPECT_FALSE(list->search(params, cyclic, refuse));
        EXPECT_EQ(Names(items), offered) << start << ' ' << flags;
    }
}

TEST(ItemLookup, KnowsTheRelationsOfAnItem)
{
    const ItemListPtr list = Tree(L"x a(b(y c)) #slot(i)");
    const ItemPtr b = list->find_item(L"b");
    const ItemPtr c = list->find_item(L"c");
    EXPECT_EQ(list->find_parent(c), b);
    EXPECT_FALSE(list->find_parent(list->front()));
    EXPECT_EQ(Names(list->ancestors(c)), L"a b");
    EXPECT_EQ(list->find_ancestor(c, is_enabled_and_visible), b);
    EXPECT_EQ(list->find_top_level(c), list->at(1));

    find_item_params params{.item = c};
    EXPECT_EQ(list->search(params, FindFlag::locate), c);
    EXPECT_EQ(std::pair(params.list, params.index), std::pair(b->children.get(), 1));
    EXPECT_EQ(list->search(params, FindFlag::parent), b);
    EXPECT_EQ(std::pair(params.list, params.index), std::pair(list->at(1)->children.get(), 0));

    const ItemPtr hosted = list->find_item(L"i");
    EXPECT_FALSE(list->locate(hosted));
    EXPECT_EQ(list->find_top_level(hosted), list->back());
}

TEST(ItemTemplates, MergeOnlyWhatTheyHaveSet)
{
    const ItemPtr item = ZRItem::make_named(L"item");
    item->set_text(L"old");
    item->set_layout_size({30, 20});
    item->layout.col_span = 3;
    item->key = 13;
    item->state |= ZRItemState::hovered;

    const ItemPtr change = ZRItem::make_named();
    change->set_color(5);
    change->set_layout_height(25);
    change->state = ZRItemState::disable;
    ensure_state_item(change->hover_item)->set_color(6);
    apply_item_template(change, item);

    EXPECT_EQ(item->props.text, L"old");
    EXPECT_EQ(item->loaded_props.color, 5u);
    EXPECT_EQ(Edges(item->layout.rect), Edges({0, 0, 30, 25}));
    EXPECT_EQ(int(item->layout.col_span), 3);
    EXPECT_EQ(item->key, 13);
    EXPECT_EQ(item->state, ZRItemState::disable | ZRItemState::hovered);
    EXPECT_EQ(item->hover_item->loaded_props.color, 6u);
}

TEST(ItemScopes, SuspendAnimationsAndOutliveTheirItems)
{
    const ItemListPtr list = Tree(L"a(kept doomed)");
    const ItemPtr item = list->front();
    item->children->for_each([](const ItemPtr& child) { child->animation = CopyOption::color; });
    item->children->get_layout()->set_animation_type(CopyOption::pos);
    {
        const LayoutUpdateScope animated(item, LayoutUpdateScope::all_groups, true);
        const AnimationSuspendScope suspended(item);
        EXPECT_EQ(item->child_at(0)->animation, 0);
        EXPECT_EQ(item->children->get_layout()->animation_type(), 0);
        item->children->remove_by_name(L"doomed");
    }
    EXPECT_EQ(item->child_at(0)->animation, CopyOption::color);
    EXPECT_EQ(item->children->get_layout()->animation_type(), CopyOption::pos);
}

using ItemHelpers = LayoutFixture;

TEST_F(ItemHelpers, ShowDirectItemsByName)
{
    const ItemListPtr list = Tree(L"a(-c d) -b");
    const auto shown = [&] { return Names(list->collect(is_enabled_and_visible)); };
    show_item_in_list(list.get(), L"-b", false);
    EXPECT_EQ(shown(), Names({list->at(0), list->find_item(L"d"), list->at(1)}));
    show_sub_item(list->at(0), L"-c", true, nullptr);
    EXPECT_EQ(shown(), Names({list->at(0), list->find_item(L"-c"), list->at(1)}));
    show_item_in_list(list.get(), L"-c", true); // no direct item
    EXPECT_FALSE(list->at(0)->is_visible() || list->at(1)->is_visible());
}

TEST_F(ItemHelpers, OffsetARangeForGood)
{
    const ItemListPtr list = Tree(L"a b c");
    offset_items(1, 3, 100, 100, list.get());
    offset_items(1, 2, 5, 7, list.get());
    EXPECT_EQ(list->at(2)->rect().top, 7);
    list->arrange({0, 0, 50, 50}, {});
    EXPECT_EQ(list->at(0)->rect().left, 0);
    EXPECT_EQ(list->at(1)->rect().left, 5);
    EXPECT_EQ(list->at(2)->rect().top, 7);
}

TEST_F(ItemHelpers, SwapContentsWithTheirConnections)
{
    const ItemListPtr list = Tree(L"a(x) b(y)");
    ItemPtr first = list->at(0);
    ItemPtr second = list->at(1);
    SignalSpy<> clicks(first.get(), L"onclick");
    swap_items(first, second, true);
    EXPECT_EQ(first, list->at(0));
    EXPECT_EQ(Names(list->collect({})), Names(Tree(L"b(y) a(x)")->collect({})));
    zri::signals::emit_signal(first.get(), L"onclick");
    EXPECT_EQ(clicks.count, 0);
    zri::signals::emit_signal(second.get(), L"onclick");
    EXPECT_EQ(clicks.count, 1);
}

} // namespace
