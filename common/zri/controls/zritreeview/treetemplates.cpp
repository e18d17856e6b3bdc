#include "common/zri/controls/zritreeview/treetemplates.h"

#include "common/zri/layouts/rect_math.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

constexpr const wchar_t* CommonRowTemplate = L"setTemplate_Row";
constexpr LONG IndentPerLevel = 16;
constexpr LONG LeastRowWidth = 160; // after the indentation; a template that stretches may leave no room for the text

std::wstring row_item_name(uint32_t id)
{
    return L"row_" + std::to_wstring(id);
}

} // namespace

ItemPtr TreeViewTemplateProvider::GetTemplateRootRowItem() const
{
    const ItemPtr own = FindTemplate(L"setTemplate_RootRow");
    return own ? own : FindRowTemplate(L"setTemplate_FolderRow", L"TreeView::GetTemplateRootRowItem");
}

ItemPtr TreeViewTemplateProvider::GetTemplateFolderRowItem() const
{
    return FindRowTemplate(L"setTemplate_FolderRow", L"TreeView::GetTemplateFolderRowItem");
}

ItemPtr TreeViewTemplateProvider::GetTemplateSinlgeRowItem() const
{
    return FindRowTemplate(L"setTemplate_SingleRow", L"TreeView::GetTemplateSinlgeRowItem");
}

ItemPtr TreeViewTemplateProvider::FindRowTemplate(const wchar_t* name, const wchar_t* operation) const
{
    for (const wchar_t* candidate : {name, CommonRowTemplate}) {
        if (ItemPtr found = FindTemplate(candidate))
            return found;
    }
    ThrowMissingTemplate(operation, CommonRowTemplate);
}

void TreeRowFactory::Load(const IZriTreeTemplateProvider& templates, std::wstring imagesFolder)
{
    const ItemPtr root = clone_item(templates.GetTemplateRootRowItem());
    const ItemPtr folder = clone_item(templates.GetTemplateFolderRowItem());
    m_prototypes = {clone_item(templates.GetTemplateSinlgeRowItem()), folder, root};
    m_imagesFolder = std::move(imagesFolder);
    m_selectionLook = folder->pressed_item;
    for (const ItemPtr& prototype : m_prototypes)
        prototype->pressed_item.reset(); // or every click would toggle it
}

const ItemPtr& TreeRowFactory::Prototype(TreeItemKind kind) const
{
    const ItemPtr& prototype = m_prototypes.at(size_t(kind));
    if (!prototype)
        ThrowHR(E_INVALIDARG);
    return prototype;
}

RECT TreeRowFactory::MeasureRow(const TreeRowData& row) const
{
    const RECT& designed = Prototype(row.item.kind)->rect();
    const LONG width = std::max(rect_width(designed), LeastRowWidth) + IndentPerLevel * row.level;
    return rect_at({designed.left, 0}, {width, std::max<LONG>(rect_height(designed), 0)});
}

ItemPtr TreeRowFactory::CreateRowItem(const TreeRowData& row) const
{
    ItemPtr item = clone_item(Prototype(row.item.kind));
    item->name = row_item_name(row.id);
    item->customdata = row.level > 0 ? row_item_name(row.parentId) : std::wstring();
    if (const ItemPtr spacer = item->find_child(L"spacer")) {
        const LONG indent = IndentPerLevel * row.level;
        spacer->layout.min.cx += indent;
        spacer->set_layout_width(spacer->get_layout_width() + indent, false);
    }
    return item;
}

void TreeRowFactory::FillCells(const ItemPtr& rowItem, const TreeItemData& data) const
{
    if (!data.imageName.empty())
        set_item_image(rowItem->find_child(L"icon"), m_imagesFolder + data.imageName);
    if (const ItemPtr text = rowItem->find_child(L"celltext")) {
        text->set_text(data.displayName);
        auto_size_item_if_flagged(nullptr, text);
    }
}

void TreeRowFactory::UpdateRowExpandState(const ItemPtr& rowItem, const TreeRowData& row) const
{
    const ItemPtr expander = rowItem->find_child(L"imgexpand");
    if (!expander)
        return;
    if (row.HasChildren())
        set_item_image(expander, m_imagesFolder + (row.IsExpanded() ? L"expand_minus.png" : L"expand_plus.png"));
    if (expander->is_enabled() != row.HasChildren())
        set_item_state(expander, ZRItemState::disable, nullptr, !row.HasChildren(), nullptr);
}

} // namespace ZRILibrary
