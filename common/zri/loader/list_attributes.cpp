#include "common/zri/loader/list_attributes.h"

#include "common/zri/graphics/image_holder.h"
#include "common/zri/items/item_list.h"
#include "common/zri/layouts/layout.h"
#include "common/zri/loader/item_attributes.h"
#include "common/zri/loader/load_context.h"
#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

namespace {

void apply_layout(const HVNodePtr& node, ZRItemList& list)
{
    const LayoutListPtr current = list.get_layout();
    const LayoutListPtr layout = load_layout_list(node, current);
    if (layout == current)
        return;
    if (!node.HasAttribute(L"layout.margins"))
        layout->set_margins(current->margins_rect());
    list.set_layout(layout);
}

Background read_background(const HVNodePtr& node, const std::wstring& imagesFolder)
{
    Background background;
    if (const std::wstring name = get_string_attribute(node, L"background"); !name.empty())
        background.image = ThreadObjectRegistry().get(imagesFolder + name);
    background.rect = parse_rect(get_string_attribute(node, L"background_rect"));
    background.color = parse_color(get_string_attribute(node, L"background_color"), background.color);
    if (background.image && (rect_width(background.rect) == 0 || rect_height(background.rect) == 0))
        background.rect = {0, 0, background.image->width(), background.image->height()};
    background.arrow_keys_container = get_int_attribute(node, L"arrow_keys_container") != 0;
    return background;
}

} // namespace

bool names_layout_type(const HVNodePtr& node)
{
    return node && node.HasAttribute(L"layout.type");
}

void apply_list_attributes(const HVNodePtr& node, ZRItemList& list, const ZriLoadContext& context)
{
    apply_layout(node, list);
    if (const Background background = read_background(node, context.imagesFolder); background != Background())
        list.set_background(background);
}

} // namespace ZRILibrary
