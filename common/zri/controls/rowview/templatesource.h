#pragma once
// What list and tree views take from other documents: their template items, their captions and their data.
//
//     source.LoadTemplates(template_reference(props, L"listview.xml", context), context);
//     const ItemPtr row = clone_item(source.FindTemplate(L"setTemplate_Row1Line"));
//     const HVNodePtr data = read_node_property(props, L"data_root", context);

#include "common/zri/loader/load_context.h"
#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

class ListViewTemplateSource {
public:
    virtual ~ListViewTemplateSource() = default;

    // Loads the children of the document's node "templates", or of the node that follows ".xml/" in the reference.
    // Returns false when the document or the node is missing or does not load; the loader logs why.
    bool LoadTemplates(const std::wstring& reference, const ZriLoadContext& context);
    // Returns the template itself, not a copy; empty when there is none.
    ItemPtr FindTemplate(std::wstring_view name) const;

protected:
    // Throws HRX (E_INVALIDARG) with the text "<operation>() with '<name>' failed".
    [[noreturn]] static void ThrowMissingTemplate(const std::wstring& operation, const std::wstring& name);

private:
    ItemListPtr m_templates;
};

std::wstring StripFileScheme(std::wstring_view reference);
// Returns "file://", the file in the folder `prefix`, and the reference's node path or else the default one.
std::wstring MakeNodeReference(std::wstring_view reference, const std::wstring& prefix,
                               const std::wstring& defaultNodePath);
// Returns a copy of the node; empty when the file cannot be read or has no such node.
HVNodePtr LoadNodeFromReference(std::wstring_view reference, const std::wstring& defaultNodePath);
// Compares at most `length` characters, with regard to case. The backslash sorts before every other character, so a
// node's descendants come before its next sibling. Returns -1, 0 or 1.
int ComparePaths(std::wstring_view first, std::wstring_view second, size_t length = std::wstring_view::npos);

// The template document that the property "xml" names, beside the layout that is being loaded.
std::wstring template_reference(const HVNodePtr& props, const std::wstring& defaultFile, const ZriLoadContext& context);
// The child of that name, else the node that the attribute of that name refers to, else an empty pointer.
HVNodePtr read_node_property(const HVNodePtr& props, const std::wstring& name, const ZriLoadContext& context);

} // namespace ZRILibrary
