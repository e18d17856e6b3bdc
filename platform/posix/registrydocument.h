#pragma once
// The registry's file as text: sections named by the full path of a key, below each its values.
//
//     [HKEY_CURRENT_USER\Software\Orvantis\DownloadManager]
//     ProgressPath=\home\me\Downloads
//     Count:dword=5
//
// A line without a name before "=" is the key's default value. Types other than text follow the name. "%0A" and the
// like stand for characters that would break the form. Lines that say nothing (comments, damage) are kept as they are
// and written back, so a slip of the hand costs one value at most. Names match without regard to case.

#include "platform/types.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct RegistryValue {
    std::wstring name;
    DWORD type = 0;
    std::string data; // as callers see it; texts end in a terminator
};

class RegistryDocument {
public:
    explicit RegistryDocument(std::string_view content = {});
    std::string Content() const;

    // Keys exist when they or one below them have a section.
    bool HasKey(std::wstring_view key) const;
    void AddKey(std::wstring_view key);

    // The value's text as it stands in the file; Decode turns it into data.
    struct Entry {
        std::wstring name;
        std::string type;
        std::string text;
    };
    std::optional<Entry> FindValue(std::wstring_view key, std::wstring_view name) const;
    std::vector<Entry> Values(std::wstring_view key) const;
    // Nothing when the text does not fit its type.
    static std::optional<RegistryValue> Decode(const Entry& entry);

    // False when the data does not fit the type.
    bool SetValue(std::wstring_view key, const RegistryValue& value);
    bool RemoveValue(std::wstring_view key, std::wstring_view name);

private:
    struct Section {
        std::string header; // empty for what stands before the first section
        std::wstring key;
        std::vector<std::string> lines;
    };

    Section& AppendSection(std::wstring_view key);
    static std::optional<Entry> ParseValue(std::string_view line);

    std::vector<Section> m_sections;
};
