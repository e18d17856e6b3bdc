#pragma once
// Finding and reading layout documents.
//
// A reference names a file and, optionally, a node in it: "file://common/common.xml/error_message". A file with a
// relative name is looked for beside the program, then in its folder "OV.Resources", then among its resources.
//
//     const LayoutDocumentPtr document = load_layout_document(L"combobox.xml");
//     const HVNodePtr popup = document->find(L"\\templates\\popup");
//
// A top-level node of the type "include" is replaced by the node that its attribute "path" refers to.

#include "common/zri/app/thread_cache.h"
#include "general/datalayer/hvnodeptr.h"

#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace ZRILibrary {

struct FileReference {
    std::wstring file;     // without "file://"
    std::wstring nodePath; // from the first separator after the last point; may be empty
    bool hasScheme = false;
};
FileReference split_file_reference(std::wstring_view reference);

// Folds "." and "..", and joins the parts with backslashes. An absolute path keeps its leading separator.
std::wstring normalize_path(std::wstring_view path);
std::wstring resolve_relative_path(const std::wstring& folder, const std::wstring& path); // an absolute path wins
std::wstring join_node_path(std::wstring_view parent, std::wstring_view child);

// Returns the path of the file, or the name unchanged when there is no such file. The current folder is never searched:
// a layout can start programs, so a file that happens to lie there must not replace one of the program's.
std::wstring find_layout_file(const std::wstring& name);
// How errors and the log name the file: with its whole path, unless it is one of the program's resources.
std::wstring display_layout_file(const std::wstring& name);

// Reads the bytes of the file or, when there is none, of the resource with the file's name. Without a resource type,
// the extension is the type. Returns E_FAIL when there is neither, and the system's error for a file that cannot be
// read; the thread's error info then names the file.
HRESULT load_layout_text(const std::wstring& path, std::string& text, std::wstring_view resourceType = {});

std::vector<HVNodePtr> parse_xml_nodes(std::string_view text); // the top-level nodes; throws HRX
// Reads the file or resource, and adds its top-level nodes to the node as children. Throws HRX.
void load_xml_into_node(const std::wstring& path, HVNodePtr& node);

// Returns the error's code, and sets the thread's error info to its text with the document's name, unless the text has
// that name already. Every step of loading does so: the first name in an error is that of the document at fault.
HRESULT report_document_error(const HRES& error, const std::wstring& path);

// The nodes of one document. It belongs to one thread.
class LayoutDocument {
public:
    LayoutDocument() = default;
    // Keeps the nodes themselves. A later node with the same path is merged into the earlier one.
    explicit LayoutDocument(const std::vector<HVNodePtr>& topLevelNodes);

    // Returns the document's own node, not a copy; empty when there is none. Both separators are accepted, and the
    // leading one is optional.
    HVNodePtr find(std::wstring_view path) const;
    void remove(std::wstring_view path);

    // The path of the root item for a reference with this node path, which may be empty. Returns an empty path when
    // the document has no such item.
    std::wstring resolve_root_path(const std::wstring& nodePath, const std::wstring& documentName) const;

private:
    std::map<std::wstring, HVNodePtr, std::less<>> m_topLevelNodes;
};
using LayoutDocumentPtr = std::shared_ptr<LayoutDocument>;

// Returns null when the document, or one that it includes, is missing, larger than 1 MB or includes itself. Throws HRX
// for one that cannot be read or is malformed. Either way the error names the file.
LayoutDocumentPtr load_layout_document(const std::wstring& path);

// While a scope is open on a thread, load_layout_document reads each file only once there.
using DocumentCacheScope = ThreadCache<LayoutDocumentPtr>; // keyed by normalize_path

} // namespace ZRILibrary
