#pragma once
// Where in a window a layout is being loaded. Every loader works on its own copy of a context, and gives a copy to each
// control that it creates; the control uses that copy when it loads a popup or further items later.

#include "common/zri/loader/control_providers.h"
#include "common/zri/zri_forward.h"
#include "platform/windowtypes.h"

#include <string>
#include <string_view>
#include <vector>

namespace ZRILibrary {

// Tab moves the focus from one item to the next. A path consists of item names joined with "/".
struct TabOrderPair {
    std::wstring item;
    std::wstring next;

    bool operator==(const TabOrderPair&) const = default;
};

// The void pointers are signal addresses. They are never dereferenced.
struct ZriLoadContext {
    // The controls whose layouts are being loaded, the innermost last.
    std::vector<ControlWeakPtr> owners; // item paths of connections are looked up in these
    std::vector<void*> ownerAddresses;  // what "control" and "parent" mean
    void* mainWindow = nullptr;
    void* page = nullptr;
    std::weak_ptr<ZriProviderList> providers;
    std::wstring imagesFolder; // both folders end in a separator unless they are empty
    std::wstring documentFolder;
    std::wstring documentPath;
    HWND hostWindow = nullptr; // measures the texts of controls that have no window
    std::vector<TabOrderPair> tabOrder;
};

// Makes a control the innermost owner in a context, which must outlive the scope. With `announce`, the control is also
// the first provider of the chain. A null control changes nothing.
class LoaderControlScope {
public:
    LoaderControlScope(ZriLoadContext& context, const ControlPtr& control, bool announce);
    ~LoaderControlScope();
    LoaderControlScope(const LoaderControlScope&) = delete;
    LoaderControlScope& operator=(const LoaderControlScope&) = delete;

private:
    ZriLoadContext& m_context;
    bool m_pushedOwner = false;
    bool m_pushedAddress = false;
    std::weak_ptr<ZriProviderList> m_chain; // where the provider was announced
    ProviderPtr m_provider;
};

// The signal address that the "source" or "target" of a connection names:
//
//   "", "control"                the innermost owner
//   "parent", "parent.parent"    the owners around it; beyond the outermost, the page or else the main window
//   "main_window", "page"        those of the context
//   "item"                       `defaultObject`
//   "\"                          the innermost owner, or null
//   any other text               the item at that path, or its control; `defaultObject` when there is no such item
void* resolve_target_object(const ZriLoadContext& context, std::wstring_view name, void* defaultObject);

} // namespace ZRILibrary
