#include "common/zri/controls/rowview/templatesource.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/errortext.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {

namespace {

constexpr std::wstring_view FileScheme = L"file://";

std::wstring node_path_of(const FileReference& reference, const std::wstring& defaultNodePath)
{
    std::wstring path = reference.nodePath.empty() ? defaultNodePath : reference.nodePath;
    std::ranges::replace(path, L'/', L'\\');
    return path.starts_with(L'\\') ? path : L'\\' + path;
}

} // namespace

bool ListViewTemplateSource::LoadTemplates(const std::wstring& reference, const ZriLoadContext& context)
{
    m_templates = ZRItemList::make_shared();
    const FileReference parts = split_file_reference(reference);
    try {
        ZriLoader loader(context);
        return SUCCEEDED(loader.open_document(parts.file)) &&
               SUCCEEDED(loader.load_list_from_node(m_templates, loader.get_node(node_path_of(parts, L"templates"))));
    } catch (const HRX&) {
        return false;
    }
}

ItemPtr ListViewTemplateSource::FindTemplate(std::wstring_view name) const
{
    return m_templates ? m_templates->find_item(name) : nullptr;
}

void ListViewTemplateSource::ThrowMissingTemplate(const std::wstring& operation, const std::wstring& name)
{
    const std::wstring text = L"\n\n" + operation + L"() with '" + name + L"' failed";
    ThrowHR(SetErrorInfoFromHResultWithText(E_INVALIDARG, text.c_str()));
}

std::wstring StripFileScheme(std::wstring_view reference)
{
    return std::wstring(reference.substr(reference.starts_with(FileScheme) ? FileScheme.size() : 0));
}

std::wstring MakeNodeReference(std::wstring_view reference, const std::wstring& prefix,
                               const std::wstring& defaultNodePath)
{
    const FileReference parts = split_file_reference(reference);
    return std::wstring(FileScheme) + resolve_relative_path(prefix, parts.file) + node_path_of(parts, defaultNodePath);
}

HVNodePtr LoadNodeFromReference(std::wstring_view reference, const std::wstring& defaultNodePath)
{
    const FileReference parts = split_file_reference(reference);
    try {
        const LayoutDocumentPtr document = load_layout_document(parts.file);
        const HVNodePtr node = document ? document->find(node_path_of(parts, defaultNodePath)) : nullptr;
        return node ? node.Clone() : nullptr;
    } catch (const HRX& error) {
        LogFailed(L"LoadNodeFromReference", error);
        return nullptr;
    }
}

int ComparePaths(std::wstring_view first, std::wstring_view second, size_t length)
{
    first = first.substr(0, length);
    second = second.substr(0, length);
    const auto rank = [](wchar_t character) { return character == L'\\' ? -1 : int64_t(character); };
    const auto order =
        std::lexicographical_compare_three_way(first.begin(), first.end(), second.begin(), second.end(),
                                               [&](wchar_t left, wchar_t right) { return rank(left) <=> rank(right); });
    return int(std::is_gt(order)) - int(std::is_lt(order));
}

std::wstring template_reference(const HVNodePtr& props, const std::wstring& defaultFile, const ZriLoadContext& context)
{
    const std::wstring file = StripFileScheme(get_string_attribute(props, L"xml"));
    return resolve_relative_path(context.documentFolder, file.empty() ? defaultFile : file);
}

HVNodePtr read_node_property(const HVNodePtr& props, const std::wstring& name, const ZriLoadContext& context)
{
    if (HVNodePtr child = props ? props.GetChild(name) : nullptr)
        return child;
    const std::wstring text = get_string_attribute(props, name);
    return text.empty() ? nullptr : LoadNodeFromReference(MakeNodeReference(text, context.documentFolder, name), name);
}

} // namespace ZRILibrary
