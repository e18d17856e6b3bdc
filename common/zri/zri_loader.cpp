#include "common/zri/zri_loader.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "common/zri/app/scoped_value.h"
#include "common/zri/graphics/image_holder.h"
#include "common/zri/loader/layout_connections.h"
#include "common/zri/loader/load_limits.h"
#include "common/zri/loader/signal_arguments.h"
#include "common/zri/loader/tab_order.h"
#include "common/zri/markup/layout_nodes.h"
#include "common/zri/zri_utils.h"

namespace ZRILibrary {

namespace {

// A document may choose the image mode, but only for itself.
class ImageModeScope {
public:
    ImageModeScope() = default;
    ~ImageModeScope() { set_image_mode(m_saved); }
    ImageModeScope(const ImageModeScope&) = delete;
    ImageModeScope& operator=(const ImageModeScope&) = delete;

private:
    ImageMode m_saved = get_image_mode();
};

// Runs a public operation. Operations nest, because controls load layouts too. Each adds the name of its document to a
// failure, and the outermost logs it.
template <class Body>
HRESULT run_load(const ZriLoadContext& context, const std::wstring& subject, const Body& body)
{
    const DocumentCacheScope documents;
    const LoadScope load;
    const auto report = [&](const HRES& error) {
        const HRES named = report_document_error(error, context.documentPath);
        if (load.is_outermost())
            LogFailed(L"ZRI: loading '" + subject + L"'", named);
        return ReportHRX(named);
    };
    try {
        const HRES result = body();
        return result.Succeeded() ? S_OK : report(result);
    } catch (const HRX& error) {
        ThrowHR(report(error));
    }
}

void update_size(const ItemPtr& item, HWND window)
{
    if (item->calc_width || item->calc_height || item->has_class(ItemClass::picture | ItemClass::text))
        auto_size_item(item, window);
}

void move_content(ZRItemList& from, ZRItemList& to)
{
    for (ItemPtr& item : from.take_all())
        to.add(std::move(item));
    to.set_layout(from.get_layout());
    to.set_background(from.get_background());
}

// Finishes children before their parent, which may take its size from them.
void finish_items(const ItemListPtr& list, HWND window)
{
    if (!list)
        return;
    list->for_each([&](const ItemPtr& item) {
        finish_items(item->children, window);
        update_size(item, window);
    });
}

} // namespace

ZriLoader::ZriLoader(ZriLoadContext context, const ControlPtr& control, bool announce)
    : m_context(std::move(context))
    , m_scope(m_context, control, announce)
{
}

HRESULT ZriLoader::load_into_item(const ItemPtr& item, const std::wstring& reference, const std::wstring& nodePath,
                                  bool finish)
{
    return run_load(m_context, reference, [&] {
        std::optional<ScopedValue<std::vector<void*>>> pageAsOwner;
        if (m_context.ownerAddresses.empty() && m_context.page)
            pageAsOwner.emplace(m_context.ownerAddresses, std::vector{m_context.page});

        const HRESULT result = item ? load_document(item, reference, nodePath) : E_INVALIDARG;
        if (SUCCEEDED(result) && finish)
            finish_item(item, true);
        return result;
    });
}

HRESULT ZriLoader::load_external_item(const ItemListPtr& list, const std::wstring& reference,
                                      const std::wstring& nodePath, bool finish)
{
    return run_load(m_context, reference, [&] {
        const HRESULT result = list ? load_document_items(list, reference, nodePath) : E_FAIL;
        if (SUCCEEDED(result) && finish)
            finish_list(list);
        return result;
    });
}

HRESULT ZriLoader::open_document(const std::wstring& reference)
{
    return run_load(m_context, reference, [&] {
        const ImageModeScope imageMode;
        return open(split_file_reference(reference).file);
    });
}

HRESULT ZriLoader::load_node_into_item(const ItemPtr& item, const HVNodePtr& node)
{
    if (!item || !node)
        return E_INVALIDARG;
    return run_load(m_context, node.GetName(), [&] {
        const ScopedValue depth(m_depth, 0);
        load_item(item, node);
        finish_list(item->children);
        return S_OK;
    });
}

HRESULT ZriLoader::load_list_from_node(const ItemListPtr& list, const HVNodePtr& node)
{
    if (!list || !node)
        return E_INVALIDARG;
    return run_load(m_context, node.GetName(), [&] {
        load_child_items(*list, node);
        finish_list(list);
        return S_OK;
    });
}

ItemPtr ZriLoader::load_item_from_node(const HVNodePtr& node)
{
    try {
        ItemPtr item = ZRItem::make_named();
        HRX hr = load_node_into_item(item, node);
        finish_item(item, false);
        return item;
    } catch (const HRX&) {
        return nullptr; // logged by the load
    }
}

ItemPtr ZriLoader::load_template_item(const std::wstring& nodePath)
{
    return m_document ? load_item_from_node(m_document->find(nodePath)) : nullptr;
}

ItemPtr ZriLoader::load_item_from_path(const std::wstring& reference)
{
    ItemPtr item = ZRItem::make_named();
    HRX hr = run_load(m_context, reference, [&] {
        follow_reference(item, reference, ReferenceKind::Item, nullptr);
        finish_list(item->children);
        return S_OK;
    });
    return item;
}

void ZriLoader::finish_item(const ItemPtr& item, bool recursive)
{
    if (!item)
        return;
    update_size(item, m_context.hostWindow);
    if (recursive)
        finish_list(item->children);
}

bool ZriLoader::add_signal_params(SignalBatch& batch, const HVNodePtr& params)
{
    const LoadScope load;
    return params && add_signal_arguments(batch, params, *this);
}

HVNodePtr ZriLoader::get_node(const std::wstring& path) const
{
    const HVNodePtr node = m_document ? m_document->find(path) : nullptr;
    return node ? node.Clone() : nullptr;
}

void ZriLoader::unload_item(const ItemPtr& item)
{
    if (m_document && item && !item->name.empty())
        m_document->remove(join_node_path(m_rootPath, item->name));
}

void ZriLoader::reset()
{
    m_document.reset();
    m_rootPath.clear();
    m_fontUnit = FontUnit::Pixels;
    m_context = {};
}

HRESULT ZriLoader::open(const std::wstring& file)
{
    m_context.documentPath = file;
    m_context.documentFolder = GetFolderOfPath(file);
    m_document = load_layout_document(file);
    if (!m_document)
        return E_FAIL;
    read_document_settings();
    return S_OK;
}

void ZriLoader::read_document_settings()
{
    const HVNodePtr settings = m_document->find(L"layout");
    if (!settings)
        return;
    if (settings.HasAttribute(L"images")) {
        m_context.imagesFolder = m_context.documentFolder + get_string_attribute(settings, L"images");
        if (!m_context.imagesFolder.empty())
            EnsureTrailingBackslash(m_context.imagesFolder);
    }
    const std::wstring units = get_string_attribute(settings, L"font.units");
    std::wstring_view unitText = units;
    take_font_unit(unitText, m_fontUnit);
    if (const HVNodePtr images = get_expanded_child(settings, L"images"))
        set_image_mode(get_int_attribute(images, L"gdiplus") ? ImageMode::Gdiplus : ImageMode::Bitmap);
}

HRESULT ZriLoader::load_document(const ItemPtr& item, const std::wstring& reference, const std::wstring& nodePath)
{
    const ImageModeScope imageMode;
    const FileReference parts = split_file_reference(reference);
    if (const HRESULT opened = open(parts.file); FAILED(opened))
        return opened;
    const LayoutDocumentPtr document = m_document;
    m_rootPath =
        document->resolve_root_path(join_node_path(parts.nodePath, nodePath), GetFileNameAndExtension(parts.file));
    const HVNodePtr root = document->find(m_rootPath);
    const HVNodePtr connections = document->find(L"connections");
    if (!root && !connections)
        return SetErrorInfoFromHResultWithText(E_FAIL, L"\n\nthe layout has no root item");

    if (root)
        load_item(item, root);
    // The connections of a document without child items belong to the next owner outwards.
    if (!item->has_children() && !m_context.ownerAddresses.empty())
        m_context.ownerAddresses.pop_back();
    if (connections) {
        const LoaderControlScope scope(m_context, item->window_control, true);
        load_document_connections(*this, connections);
    }
    if (const HVNodePtr tabs = document->find(L"tabs"))
        add_tab_pairs(m_context.tabOrder, tabs);
    return S_OK;
}

HRESULT ZriLoader::load_document_items(const ItemListPtr& list, const std::wstring& reference,
                                       const std::wstring& nodePath)
{
    const ItemPtr root = ZRItem::make_named();
    root->children = list;
    const HRESULT result = load_document(root, reference, nodePath);
    // A root with the attribute "items" gets a list of its own.
    if (root->children && root->children != list)
        move_content(*root->children, *list);
    return result;
}

void ZriLoader::finish_list(const ItemListPtr& list)
{
    finish_items(list, m_context.hostWindow);
}

} // namespace ZRILibrary
