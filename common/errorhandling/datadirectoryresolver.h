#pragma once
// Turns a folder from the settings into a full path. Environment variables are expanded; a relative path lies under the
// data directory (General/DataDirectoryPath, else the program's folder), unless the registry key named by
// General/DataDirectoryPathOverrideRegKey maps its first folders to another place.

#include "platform/registry.h"
#include "platform/text.h"

#include <map>
#include <string>
#include <vector>

class DataDirectoryResolver {
public:
    DataDirectoryResolver(); // reads the settings

    std::wstring Resolve(const std::wstring& path) const;

private:
    using Components = std::vector<std::wstring>;
    struct LessNoCaseEach {
        bool operator()(const Components& left, const Components& right) const;
    };

    void ReadOverrides();
    // Replaces the longest mapped beginning of the path.
    bool Substitute(std::wstring& path) const;

    std::wstring m_dataDirectory; // with its trailing separator
    std::map<Components, std::wstring, LessNoCaseEach> m_overrides;
};

// Built at the first question and never again: a change of its settings needs a restart.
const DataDirectoryResolver& GetDataDirectoryResolver();

// The root that a key path begins with ("HKCU\...", "HKEY_LOCAL_MACHINE\..."; the names as they stand, else
// HKEY_LOCAL_MACHINE); the rest stays in `keyPath`.
HKEY ParseRegistryRoot(std::wstring& keyPath);

// The texts below a key by value name, with environment variables expanded. Nothing for a key that is missing; throws
// an HRX when an existing one cannot be read.
std::map<std::wstring, std::wstring> ReadRegistryStringValues(std::wstring keyPath);
