#pragma once
// The list of packages on offer and where it comes from.
//
// The list is a small node document in one folder of the download site, the base URL: nodes of the type "PackageList"
// with a child for each package, named by its GUID. Any thread.

#include "general/datalayer/hvnodeptr.h"

#include <atomic>
#include <string>
#include <vector>

std::wstring GetBaseURL(); // from the settings, until SetBaseURL replaces it for the life of the process
void SetBaseURL(const std::wstring& url);

std::wstring GetPackageListURL();
std::wstring GetPackageListPath(); // where the fetched list is kept, in the user's temporary folder

// The last attempt's reason, as CSimpleDownloader tells it.
struct PackageListError {
    uint32_t code = 0;
    std::wstring text;
};

// Three attempts. A site that cannot be reached over https is tried over http, unless it failed to prove who it is; if
// that works, the whole process goes on with http. False when all failed or `stop` was set.
bool FetchPackageList(const std::atomic<bool>& stop, PackageListError& error);

// The package list nodes of the fetched list. Throws HRX.
std::vector<HVNodePtr> LoadPackageLists();
// The type that marks an installation package for an on-premises deployment; a virtual appliance has "Appliance".
std::wstring GetSetupNodeType();
std::wstring GetPackageListNodeType();
