#pragma once
// Builds items, with their controls and connections, from layout documents.
//
//     ZriLoader loader(get_load_context(), shared_from_this(), true); // this control owns what is loaded
//     HRX hr = loader.load_external_item(get_items(), L"combobox.xml", L"", true);
//     m_popupTemplate = loader.get_node(L"\\templates\\popup");
//
// A reference is a file name, with or without "file://" and a node path (markup/documents.h).
//
// Failures: a missing document or root node is returned as an HRESULT. An error inside a document (malformed XML, a
// missing template, a connection without source or target, a limit of loader/load_limits.h) is thrown as HRX. Either
// way the error is logged, and the item keeps what was loaded before it.
//
// To "finish" an item is to compute the sizes that depend on its text or picture.

#include "common/zri/loader/load_context.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/documents.h"
#include "common/zri/zri_forward.h"

#include <optional>
#include <string>
#include <vector>

class SignalBatch;

namespace ZRILibrary {

// A loader belongs to one thread.
class ZriLoader {
public:
    ZriLoader() : ZriLoader(ZriLoadContext()) {}
    // Works on a copy of the context, with a LoaderControlScope for the control open during its whole life.
    explicit ZriLoader(ZriLoadContext context, const ControlPtr& control = nullptr, bool announce = false);
    ZriLoader(const ZriLoader&) = delete;
    ZriLoader& operator=(const ZriLoader&) = delete;

    // Loads the document's root item, or the node at the path, into the item.
    HRESULT load_into_item(const ItemPtr& item, const std::wstring& reference, const std::wstring& nodePath,
                           bool finish);
    // The same, but only the children are kept: they are appended to the list.
    HRESULT load_external_item(const ItemListPtr& list, const std::wstring& reference, const std::wstring& nodePath,
                               bool finish);
    // Opens a document and reads its settings, but loads no items: for get_node and load_template_item.
    HRESULT open_document(const std::wstring& reference);

    // The following operations finish what they load.
    HRESULT load_node_into_item(const ItemPtr& item, const HVNodePtr& node);
    HRESULT load_list_from_node(const ItemListPtr& list, const HVNodePtr& node); // appends the node's child items
    ItemPtr load_item_from_node(const HVNodePtr& node);                          // null when loading fails
    ItemPtr load_template_item(const std::wstring& nodePath);   // the same for a node of the open document
    ItemPtr load_item_from_path(const std::wstring& reference); // "file://..."; never null

    void finish_item(const ItemPtr& item, bool recursive);

    // Adds the arguments that a "params" node describes; its type text lists their types ("string,int"). Returns false
    // when it adds nothing.
    bool add_signal_params(SignalBatch& batch, const HVNodePtr& params);

    HVNodePtr get_node(const std::wstring& path) const; // a copy; empty when the open document has no such node
    void unload_item(const ItemPtr& item);              // removes the item's node from the open document
    void reset();                                       // closes the document and empties the context

    ZriLoadContext& context() { return m_context; }
    const ZriLoadContext& context() const { return m_context; }
    void copy_options(const ZriLoadContext& context) { m_context = context; }
    const std::wstring& images_path() const { return m_context.imagesFolder; }

private:
    enum class ReferenceKind { Item, ItemList };

    // Documents (zri_loader.cpp).
    HRESULT open(const std::wstring& file);
    void read_document_settings();
    HRESULT load_document(const ItemPtr& item, const std::wstring& reference, const std::wstring& nodePath);
    HRESULT load_document_items(const ItemListPtr& list, const std::wstring& reference, const std::wstring& nodePath);
    void finish_list(const ItemListPtr& list);

    // Items (loader/item_loading.cpp).
    void load_item(const ItemPtr& item, const HVNodePtr& node);
    bool load_control_and_template(const ItemPtr& item, const HVNodePtr& node,
                                   std::optional<LoaderControlScope>& scope);
    ControlPtr create_control(const HVNodePtr& node);
    void load_state_items(const ItemPtr& item, const HVNodePtr& node);
    void load_children(const ItemPtr& item, const HVNodePtr& node);
    void load_list(ItemListPtr& list, const HVNodePtr& node);
    void load_child_items(ZRItemList& list, const HVNodePtr& itemsNode);

    // References to templates and item lists (loader/references.cpp). `holder` is the node that has the reference.
    void follow_reference(const ItemPtr& item, const std::wstring& reference, ReferenceKind kind,
                          const HVNodePtr& holder);
    HRESULT load_from_file(const ItemPtr& item, const FileReference& reference, ReferenceKind kind);

    ZriLoadContext m_context;
    LoaderControlScope m_scope;
    LayoutDocumentPtr m_document; // null until a document is opened
    std::wstring m_rootPath;
    FontUnit m_fontUnit = FontUnit::Pixels;
    int m_depth = 0;                      // of the item being loaded; a template counts as a level
    std::vector<std::wstring> m_itemPath; // the names of the items being loaded, outermost first
};

} // namespace ZRILibrary
