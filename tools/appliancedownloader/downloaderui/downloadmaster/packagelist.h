#pragma once
// The list of the packages on offer: a small node document in the download site's base folder. Its top nodes of the
// type "PackageList" have one child for each package.
//
//     PackageListPreload preload;
//     if (!preload.Load(stop))
//         Show(preload.GetErrorMessage());
//     for (const PackageList& list : preload.GetLists()) ...

#include "general/datalayer/hvnodeptr.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"

#include <atomic>
#include <optional>
#include <string>
#include <vector>

// From the settings; throws HRX when they cannot be read. Ends in a slash, also when the setting does not; a login in
// it is hidden (webroute.h).
std::wstring GetBaseURL();

std::wstring GetPackageListURL();
std::wstring GetListsTempFolder(); // where the fetched list is kept; throws HRX
std::wstring GetPackageListNodeType();
std::wstring GetPackageNodeType(DownloadMode mode);

// A typed view of one entry of the list.
class OfferedPackage {
public:
    explicit OfferedPackage(HVNodePtr node) : m_node(std::move(node)) {}

    std::wstring GetGuidText() const { return m_node.GetName(); }
    std::wstring GetDisplayName() const; // empty when it has none
    bool HasLocation() const;
    // Of its download list. Throws HRX when it has none, or one to which the base URL must not lead (webroute.h).
    std::wstring GetLocation() const;
    std::optional<DownloadMode> GetMode() const; // nothing for an unknown node type

private:
    HVNodePtr m_node;
};

using PackageList = std::vector<OfferedPackage>;

// For one thread at a time.
class PackageListPreload {
public:
    // Fetches the file, unless an earlier call got a usable one, and reads it. Returns false when three attempts have
    // failed or `stop` was set. Throws HRX when the file or the proxy settings cannot be read.
    bool Load(const std::atomic<bool>& stop);

    const std::vector<PackageList>& GetLists() const { return m_lists; }   // in file order; may be empty
    const std::wstring& GetErrorMessage() const { return m_errorMessage; } // "Error 404: Not Found"

private:
    bool Fetch(const std::atomic<bool>& stop);
    void Read();

    std::vector<PackageList> m_lists;
    std::wstring m_errorMessage;
    bool m_isFetched = false;
};
