#pragma once
// The resources of one program or library, read from its file. Nothing of the file is run, so any library will do.
// Immutable once made: all threads may read.

#include "platform/text.h"

#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <string_view>

class ResourceFile {
public:
    using Bytes = std::span<const std::byte>;

    // A file that cannot be read or holds no resources makes an empty object.
    explicit ResourceFile(const std::string& localPath);
    ResourceFile(const ResourceFile&) = delete;
    ResourceFile& operator=(const ResourceFile&) = delete;

    // A null span and a last error when there is no such resource. The bytes stay valid for the life of the process:
    // callers keep pointers into them.
    Bytes Find(std::wstring_view type, std::wstring_view name) const;
    std::wstring FindText(std::wstring_view table, uint32_t number) const;

private:
    using TextTable = std::map<uint32_t, std::wstring>;

    void ReadSection(Bytes section);

    std::map<std::wstring, std::map<std::wstring, Bytes, LessNoCase>, LessNoCase> m_resources;
    std::map<std::wstring, TextTable, LessNoCase> m_tables;
};
