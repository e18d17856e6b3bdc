#include "common/zri/markup/documents.h"

#include "common/datalayer/nodefiles.h"
#include "common/errorhandling/errortext.h"
#include "common/helpers/paths.h"
#include "common/helpers/strings.h"
#include "common/zri/markup/attributes.h"
#include "common/zri/markup/layout_nodes.h"
#include "platform/files.h"
#include "platform/modules.h"
#include "platform/text.h"

#include <algorithm>

namespace ZRILibrary {

namespace {

constexpr std::wstring_view FileScheme = L"file://";
constexpr std::wstring_view Separators = L"\\/";
constexpr uint64_t MaximumFileSize = uint64_t(256) * 1024 * 1024;
// Templates repeat what a document says, so a large one could fill the memory; ordinary ones have some kilobytes.
constexpr size_t MaximumDocumentSize = 1024 * 1024;
constexpr size_t MaximumIncludeDepth = 32;
// Includes of includes multiply: a few small files can describe more copies than fit into memory.
constexpr size_t MaximumIncludedNodes = 200'000;

// Devices and pipes have the size 0, so they are never opened: reading one might not end.
HRES read_file(const std::wstring& path, std::string& text)
{
    uint64_t size = 0;
    HRES result = GetFileSizeByPath(path.c_str(), &size);
    if (result.Succeeded() && size > MaximumFileSize)
        result = ERROR_FILE_TOO_LARGE;
    text.clear();
    if (result.Succeeded() && size != 0)
        result = ReadWholeFile(path.c_str(), text);
    return result;
}

std::wstring quoted_name(const std::wstring& path)
{
    return L"\n'" + display_layout_file(path) + L"'";
}

std::vector<HVNodePtr> parse_document(const std::string& text, const std::wstring& path)
{
    try {
        return parse_xml_nodes(text);
    } catch (const HRX& error) {
        ThrowHR(report_document_error(error, path));
    }
}

// Counts the node and those below it; throws when there are too many, or too many levels.
void count_included_nodes(const HVNodePtr& node, size_t& count, int32_t level = 0)
{
    if (++count > MaximumIncludedNodes || level >= MaximumNodeLevels)
        HRX hr = SetErrorInfoFromHResultWithText(E_FAIL, L"\n\nthe includes of a layout are too large");
    node.ForEachChild([&](const HVNodePtr& child) { count_included_nodes(child, count, level + 1); });
}

// Reads one document with all that it includes.
class DocumentReader {
public:
    LayoutDocumentPtr read(const std::wstring& path)
    {
        const std::wstring key = normalize_path(path);
        if (const LayoutDocumentPtr* cached = m_cache.find(key))
            return *cached;
        if (std::ranges::find(m_openPaths, key) != m_openPaths.end() || m_openPaths.size() >= MaximumIncludeDepth)
            return fail(L"\n\nlayout includes are circular or too deep", path);

        std::string text;
        const HRESULT loaded = load_layout_text(path, text, L"XML");
        if (loaded == E_FAIL) // missing
            return nullptr;
        HRX hr = loaded;
        if (text.size() > MaximumDocumentSize)
            return fail(L"\n\nthe layout is too large", path);
        std::vector<HVNodePtr> nodes = parse_document(text, path);
        m_openPaths.push_back(key);
        if (!replace_includes(nodes, GetFolderOfPath(path)))
            return nullptr;
        m_openPaths.pop_back();
        return m_cache.insert(key, std::make_shared<LayoutDocument>(nodes));
    }

private:
    static LayoutDocumentPtr fail(const wchar_t* reason, const std::wstring& path)
    {
        SetErrorInfoFromHResultWithText(E_FAIL, (reason + quoted_name(path)).c_str());
        return nullptr;
    }

    bool replace_includes(std::vector<HVNodePtr>& nodes, const std::wstring& folder)
    {
        for (HVNodePtr& node : nodes) {
            if (node.GetType() != L"include")
                continue;
            const FileReference reference = split_file_reference(get_string_attribute(node, L"path"));
            HVNodePtr included;
            if (reference.hasScheme) {
                const LayoutDocumentPtr document = read(resolve_relative_path(folder, reference.file));
                if (!document)
                    return false;
                included = document->find(reference.nodePath);
            }
            node = included ? copy_to_top_level(included, node.GetName()) : nullptr;
        }
        std::erase(nodes, HVNodePtr());
        return true;
    }

    HVNodePtr copy_to_top_level(const HVNodePtr& node, const std::wstring& name)
    {
        count_included_nodes(node, m_includedNodes);
        HVNodePtr copy = node.Clone();
        copy.SetName(NodeNameKind::FullPath, L"\\" + name);
        return copy;
    }

    DocumentCacheScope m_cache; // a file that is included twice is read once
    std::vector<std::wstring> m_openPaths;
    size_t m_includedNodes = 0;
};

} // namespace

FileReference split_file_reference(std::wstring_view reference)
{
    const bool hasScheme = reference.starts_with(FileScheme);
    if (hasScheme)
        reference.remove_prefix(FileScheme.size());
    const size_t end = std::min(reference.find_first_of(Separators, reference.rfind(L'.')), reference.size());
    return {std::wstring(reference.substr(0, end)), std::wstring(reference.substr(end)), hasScheme};
}

std::wstring normalize_path(std::wstring_view path)
{
    std::vector<std::wstring> kept;
    for (std::wstring& part : SplitString(path, Separators, SplitSkipEmpty)) {
        if (part == L".." && !kept.empty() && kept.back() != L"..")
            kept.pop_back();
        else if (part != L".")
            kept.push_back(std::move(part));
    }
    return (path.find_first_of(Separators) == 0 ? L"\\" : L"") + join_strings(kept, L"\\");
}

std::wstring resolve_relative_path(const std::wstring& folder, const std::wstring& path)
{
    return normalize_path(IsRelativePath(path) ? folder + path : path);
}

std::wstring join_node_path(std::wstring_view parent, std::wstring_view child)
{
    std::wstring path(parent);
    if (!path.empty() && !child.empty() && !path.ends_with(L'\\'))
        path += L'\\';
    return path.append(child);
}

std::wstring find_layout_file(const std::wstring& name)
{
    const bool isRelative = IsRelativePath(name);
    if (!isRelative && FileExists(name))
        return name;
    const std::wstring folder = GetProgramFolder();
    const std::wstring fileName = GetFileNameAndExtension(name);
    for (const std::wstring& candidate : {fileName, isRelative ? name : fileName, L"OV.Resources\\" + fileName}) {
        if (FileExists(folder + candidate))
            return folder + candidate;
    }
    return name;
}

std::wstring display_layout_file(const std::wstring& name)
{
    return DisplayPath(find_layout_file(name));
}

HRESULT load_layout_text(const std::wstring& path, std::string& text, std::wstring_view resourceType)
{
    if (const std::wstring file = find_layout_file(path); !IsRelativePath(file) && FileExists(file)) {
        const HRES read = read_file(file, text);
        return read.Succeeded() ? S_OK : ReportHRX(read, quoted_name(file));
    }
    const std::wstring name = GetFileNameAndExtension(path);
    if (const size_t dot = name.rfind(L'.'); resourceType.empty() && dot != name.npos)
        resourceType = std::wstring_view(name).substr(dot + 1);
    const std::span<const std::byte> resource = FindResourceData(nullptr, resourceType, name);
    if (!resource.data())
        return SetErrorInfoFromHResultWithText(E_FAIL, (L"\n\nfile not found" + quoted_name(path)).c_str());
    text.assign(reinterpret_cast<const char*>(resource.data()), resource.size());
    return S_OK;
}

std::vector<HVNodePtr> parse_xml_nodes(std::string_view text)
{
    if (text.empty())
        return {};
    return ReadAllNodes(MemoryNodeReader(XmlSerialization, 0, text).GetDeserializer());
}

void load_xml_into_node(const std::wstring& path, HVNodePtr& node)
{
    std::string text;
    HRX hr = load_layout_text(path, text, L"XML");
    for (const HVNodePtr& child : parse_document(text, path))
        node.AddChild(child);
}

HRESULT report_document_error(const HRES& error, const std::wstring& path)
{
    if (path.empty())
        return ReportHRX(error);
    const std::wstring name = quoted_name(path);
    const bool isNamed = MakeErrorText(error).description.find(name) != std::wstring::npos;
    return ReportHRX(error, isNamed ? std::wstring() : name);
}

// A node storage would merge in the same way, but it writes every value to the log, a password too.
LayoutDocument::LayoutDocument(const std::vector<HVNodePtr>& topLevelNodes)
{
    for (const HVNodePtr& node : topLevelNodes) {
        // A top-level node may name a place further down: "\templates\row".
        const std::vector<std::wstring> names = SplitString(node.GetFullPath(), L"\\", SplitSkipEmpty);
        if (names.empty() || (names.size() == 1 && m_topLevelNodes.emplace(names.front(), node).second))
            continue;
        HVNodePtr target = m_topLevelNodes.try_emplace(names.front(), make_node(names.front())).first->second;
        for (const std::wstring& name : std::span(names).subspan(1))
            target = get_or_create_child(target, name);
        merge_node(node, target);
    }
}

HVNodePtr LayoutDocument::find(std::wstring_view path) const
{
    const std::vector<std::wstring> names = SplitString(path, Separators, SplitSkipEmpty);
    const auto top = names.empty() ? m_topLevelNodes.end() : m_topLevelNodes.find(names.front());
    if (top == m_topLevelNodes.end())
        return {};
    HVNodePtr node = top->second;
    for (size_t i = 1; node && i < names.size(); ++i)
        node = node.GetChild(names[i]);
    return node;
}

void LayoutDocument::remove(std::wstring_view path)
{
    const HVNodePtr node = find(path);
    if (!node)
        return;
    if (HVNodePtr parent = node.GetParent())
        parent.RemoveChild(node);
    else
        m_topLevelNodes.erase(node.GetName());
}

std::wstring LayoutDocument::resolve_root_path(const std::wstring& nodePath, const std::wstring& documentName) const
{
    std::vector<std::wstring> candidates;
    if (!nodePath.empty())
        candidates = {join_node_path(nodePath, L"layout"), nodePath};
    else if (documentName.empty())
        candidates = {L"items", L"layout"};
    else
        candidates = {documentName + L"\\layout\\items",
                      documentName + L"\\items",
                      documentName + L"\\layout",
                      documentName,
                      L"items",
                      L"layout"};
    const auto found = std::ranges::find_if(candidates, [this](const std::wstring& path) { return bool(find(path)); });
    return found == candidates.end() ? L"" : *found;
}

LayoutDocumentPtr load_layout_document(const std::wstring& path)
{
    return DocumentReader().read(path);
}

} // namespace ZRILibrary
