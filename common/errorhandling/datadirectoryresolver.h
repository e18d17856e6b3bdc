#pragma once
// Resolves a configured folder to a full path. Environment variables are expanded. A relative path is resolved against
// the data directory (General/DataDirectoryPath, or else the program's folder), unless the registry key named by
// General/DataDirectoryPathOverrideRegKey maps its leading folders to another location.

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
    // Replaces the longest mapped prefix of the path.
    bool Substitute(std::wstring& path) const;

    std::wstring m_dataDirectory; // with its trailing separator
    std::map<Components, std::wstring, LessNoCaseEach> m_overrides;
};

// Created once, on first use: changes to its settings take effect after a restart.
const DataDirectoryResolver& GetDataDirectoryResolver();

// Removes the root ("HKCU\...", "HKEY_LOCAL_MACHINE\..."; case-sensitive) from `keyPath` and returns it. The default is
// HKEY_LOCAL_MACHINE.
HKEY ParseRegistryRoot(std::wstring& keyPath);

// Returns a key's string values by name, with environment variables expanded; empty if the key is missing. Throws HRX
// if an existing key cannot be read.
std::map<std::wstring, std::wstring> ReadRegistryStringValues(std::wstring keyPath);
