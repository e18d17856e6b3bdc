// How ZriLoader follows the references in the attributes "template" and "items" and in those of the state items.

#include "common/errorhandling/errortext.h"
#include "common/zri/app/scoped_value.h"
#include "common/zri/items/item_list.h"
#include "common/zri/loader/tab_order.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {

namespace {

[[noreturn]] void throw_missing_node(const std::wstring& reference)
{
    const std::wstring text = L"\n\nload_external_item failed: item node not found\n'" + reference + L"'";
    ThrowHR(SetErrorInfoFromHResultWithText(E_FAIL, text.c_str()));
}

ZriLoadContext copy_without_tab_order(ZriLoadContext& context)
{
    const ScopedValue<std::vector<TabOrderPair>> emptied(context.tabOrder, {});
    return context;
}

} // namespace

void ZriLoader::follow_reference(const ItemPtr& item, const std::wstring& reference, ReferenceKind kind,
                                 const HVNodePtr& holder)
{
    if (const FileReference file = split_file_reference(reference); file.hasScheme) {
        if (const HRES result = load_from_file(item, file, kind); result.Failed())
            ThrowHR(ReportHRX(result, L"\n\nload_external_item failed\n'" + reference + L"'"));
        return;
    }

    HVNodePtr node = holder && !reference.empty() ? holder.GetChild(reference) : nullptr;
    if (!node) {
        node = m_document ? m_document->find(reference) : nullptr;
        if (!node)
            throw_missing_node(reference);
        // The holder may be a copy of the document's node, so the paths are compared.
        if (holder && node.GetFullPath() == holder.GetFullPath())
            return;
    }
    if (kind == ReferenceKind::ItemList)
        load_list(item->children, node);
    else
        load_item(item, node);
}

HRESULT ZriLoader::load_from_file(const ItemPtr& item, const FileReference& reference, ReferenceKind kind)
{
    ZriLoader child(copy_without_tab_order(m_context));
    child.m_depth = m_depth;
    const std::wstring path = resolve_relative_path(m_context.documentFolder, reference.file);
    if (kind == ReferenceKind::Item) {
        if (const HRESULT result = child.load_into_item(item, path, reference.nodePath, false); FAILED(result))
            return result;
    } else {
        const ItemListPtr loaded = ZRItemList::make_shared();
        if (const HRESULT result = child.load_external_item(loaded, path, reference.nodePath, false); FAILED(result))
            return result;
        ZRItemList& children = item->ensure_children();
        for (ItemPtr& loadedItem : loaded->take_all())
            children.add(std::move(loadedItem));
    }
    add_nested_tab_order(m_context.tabOrder, m_itemPath, child.m_context.tabOrder);
    return S_OK;
}

} // namespace ZRILibrary
