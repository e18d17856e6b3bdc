#pragma once
// The resources of one program or library, read from its file without running any of its code. Immutable, and so
// thread-safe.

#include "platform/text.h"

#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <string_view>

class ResourceFile {
public:
    using Bytes = std::span<const std::byte>;

    // The object is empty if the file cannot be read or has no resources.
    explicit ResourceFile(const std::string& localPath);
    ResourceFile(const ResourceFile&) = delete;
    ResourceFile& operator=(const ResourceFile&) = delete;

    // Returns a null span and sets the last error if there is no such resource. The bytes stay valid until the process
    // exits, because callers keep pointers into them.
    Bytes Find(std::wstring_view type, std::wstring_view name) const;
    std::wstring FindText(std::wstring_view table, uint32_t number) const;

private:
    using TextTable = std::map<uint32_t, std::wstring>;

    void ReadSection(Bytes section);

    std::map<std::wstring, std::map<std::wstring, Bytes, LessNoCase>, LessNoCase> m_resources;
    std::map<std::wstring, TextTable, LessNoCase> m_tables;
};
