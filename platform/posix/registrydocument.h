#pragma once
// The registry's text file: one section for each key, named by the key's full path and containing its values.
//
//     [HKEY_CURRENT_USER\Software\Orvantis\DownloadManager]
//     ProgressPath=\home\me\Downloads
//     Count:dword=5
//
// A line without a name before "=" is the key's default value. Types other than text are written after the name.
// Characters that would break the syntax are escaped, as in "%0A". Comments and damaged lines are preserved, so a
// typing mistake loses at most one value. Names are case-insensitive.

#include "platform/types.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct RegistryValue {
    std::wstring name;
    DWORD type = 0;
    std::string data; // in the API's format; strings include the terminator
};

class RegistryDocument {
public:
    explicit RegistryDocument(std::string_view content = {});
    std::string Content() const;

    // A key exists if it or one of its subkeys has a section.
    bool HasKey(std::wstring_view key) const;
    void AddKey(std::wstring_view key);

    // A value's text as written in the file; Decode converts it to data.
    struct Entry {
        std::wstring name;
        std::string type;
        std::string text;
    };
    std::optional<Entry> FindValue(std::wstring_view key, std::wstring_view name) const;
    std::vector<Entry> Values(std::wstring_view key) const;
    // Returns nullopt if the text is invalid for its type.
    static std::optional<RegistryValue> Decode(const Entry& entry);

    // Returns false if the data is invalid for the type.
    bool SetValue(std::wstring_view key, const RegistryValue& value);
    bool RemoveValue(std::wstring_view key, std::wstring_view name);

private:
    struct Section {
        std::string header; // empty for the lines before the first section
        std::wstring key;
        std::vector<std::string> lines;
    };

    Section& AppendSection(std::wstring_view key);
    static std::optional<Entry> ParseValue(std::string_view line);

    std::vector<Section> m_sections;
};
