#include "platform/posix/registrydocument.h"

#include "platform/registry.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>

namespace {

struct TypeName {
    DWORD type;
    std::string_view name;
};
constexpr TypeName typeNames[] = {{REG_SZ, ""},         {REG_EXPAND_SZ, "expand"}, {REG_MULTI_SZ, "multi"},
                                  {REG_DWORD, "dword"}, {REG_QWORD, "qword"},      {REG_BINARY, "binary"},
                                  {REG_NONE, "untyped"}};

bool IsText(DWORD type)
{
    return type == REG_SZ || type == REG_EXPAND_SZ || type == REG_MULTI_SZ;
}

std::string_view Trimmed(std::string_view text)
{
    constexpr std::string_view blanks = " \t\r";
    const size_t start = std::min(text.find_first_not_of(blanks), text.size());
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

void AppendHex(std::string& text, uint8_t byte)
{
    constexpr char digits[] = "0123456789ABCDEF";
    text += digits[byte >> 4];
    text += digits[byte & 15];
}

// Control characters, "%", the characters of `special` and blanks at the ends become "%XX".
std::string Escape(std::wstring_view text, std::string_view special)
{
    const std::string bytes = Utf8FromWide(text);
    std::string escaped;
    for (size_t i = 0; i < bytes.size(); ++i) {
        const char byte = bytes[i];
        const bool outerBlank = byte == ' ' && (i == 0 || i + 1 == bytes.size());
        if (uint8_t(byte) < 0x20 || byte == 0x7F || byte == '%' || outerBlank || special.find(byte) != special.npos) {
            escaped += '%';
            AppendHex(escaped, uint8_t(byte));
        } else {
            escaped += byte;
        }
    }
    return escaped;
}

std::optional<uint8_t> ParseHexByte(std::string_view text)
{
    uint8_t byte = 0;
    if (text.size() < 2 || std::from_chars(text.data(), text.data() + 2, byte, 16).ptr != text.data() + 2)
        return std::nullopt;
    return byte;
}

// A "%" that does not begin an escape is literal, because the file may be edited by hand.
std::wstring Unescape(std::string_view text)
{
    std::string bytes;
    for (size_t i = 0; i < text.size(); ++i) {
        const auto byte = text[i] == '%' ? ParseHexByte(text.substr(i + 1)) : std::nullopt;
        bytes += byte ? char(*byte) : text[i];
        if (byte)
            i += 2;
    }
    return WideFromUtf8(bytes);
}

template <typename Number>
std::optional<std::string> DataFromNumber(std::string_view text)
{
    const bool hexadecimal = text.starts_with("0x");
    if (hexadecimal)
        text.remove_prefix(2);
    Number number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, hexadecimal ? 16 : 10);
    if (error != std::errc() || end != text.data() + text.size())
        return std::nullopt;
    return std::string(reinterpret_cast<const char*>(&number), sizeof(number));
}

template <typename Number>
std::optional<std::string> TextFromNumber(const std::string& data)
{
    Number number = 0;
    if (data.size() != sizeof(number))
        return std::nullopt;
    std::memcpy(&number, data.data(), sizeof(number));
    return std::to_string(number);
}

std::string DataFromText(std::wstring_view text)
{
    std::string data(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(wchar_t));
    return data.append(sizeof(wchar_t), '\0');
}

std::optional<std::string> DataFromHex(std::string_view text)
{
    std::string data;
    for (; !text.empty(); text.remove_prefix(2)) {
        const auto byte = ParseHexByte(text);
        if (!byte)
            return std::nullopt;
        data += char(*byte);
    }
    return data;
}

std::optional<std::string> EncodeData(const RegistryValue& value)
{
    if (value.type == REG_DWORD)
        return TextFromNumber<uint32_t>(value.data);
    if (value.type == REG_QWORD)
        return TextFromNumber<uint64_t>(value.data);
    if (IsText(value.type)) {
        std::wstring text(value.data.size() / sizeof(wchar_t), L'\0');
        std::memcpy(text.data(), value.data.data(), text.size() * sizeof(wchar_t));
        if (text.ends_with(L'\0'))
            text.pop_back();
        return Escape(text, "");
    }
    std::string text;
    for (const char byte : value.data)
        AppendHex(text, uint8_t(byte));
    return text;
}

} // namespace

RegistryDocument::RegistryDocument(std::string_view content) : m_sections(1)
{
    if (content.starts_with("\xEF\xBB\xBF"))
        content.remove_prefix(3);
    while (!content.empty()) {
        const size_t length = std::min(content.find('\n'), content.size());
        const std::string_view line = content.substr(0, length);
        content.remove_prefix(std::min(length + 1, content.size()));
        const std::string_view trimmed = Trimmed(line);
        if (trimmed.starts_with('[')) {
            // A damaged header still ends the previous key.
            const size_t end = std::min(trimmed.rfind(']'), trimmed.size());
            m_sections.push_back({std::string(line), Unescape(trimmed.substr(1, end - 1)), {}});
        } else {
            m_sections.back().lines.emplace_back(line);
        }
    }
}

std::string RegistryDocument::Content() const
{
    std::string content;
    for (const Section& section : m_sections) {
        if (!section.header.empty())
            content.append(section.header).append("\n");
        for (const std::string& line : section.lines)
            content.append(line).append("\n");
    }
    return content;
}

bool RegistryDocument::HasKey(std::wstring_view key) const
{
    return std::any_of(m_sections.begin() + 1, m_sections.end(), [key](const Section& section) {
        const std::wstring_view path = section.key;
        return EqualNoCase(path.substr(0, key.size()), key) && (path.size() == key.size() || path[key.size()] == L'\\');
    });
}

void RegistryDocument::AddKey(std::wstring_view key)
{
    if (!HasKey(key))
        AppendSection(key);
}

RegistryDocument::Section& RegistryDocument::AppendSection(std::wstring_view key)
{
    Section& last = m_sections.back();
    if (!last.lines.empty() ? !Trimmed(last.lines.back()).empty() : !last.header.empty())
        last.lines.emplace_back();
    return m_sections.emplace_back(Section{"[" + Escape(key, "") + "]", std::wstring(key), {}});
}

std::optional<RegistryDocument::Entry> RegistryDocument::ParseValue(std::string_view line)
{
    line = Trimmed(line);
    const size_t equals = line.find('=');
    if (equals == line.npos || line.starts_with(';') || line.starts_with('#'))
        return std::nullopt;
    const std::string_view left = line.substr(0, equals);
    const size_t colon = std::min(left.find(':'), left.size());
    return Entry{Unescape(Trimmed(left.substr(0, colon))),
                 std::string(Trimmed(left.substr(std::min(colon + 1, left.size())))),
                 std::string(Trimmed(line.substr(equals + 1)))};
}

std::optional<RegistryDocument::Entry> RegistryDocument::FindValue(std::wstring_view key, std::wstring_view name) const
{
    for (Entry& entry : Values(key)) {
        if (EqualNoCase(entry.name, name))
            return std::move(entry);
    }
    return std::nullopt;
}

std::vector<RegistryDocument::Entry> RegistryDocument::Values(std::wstring_view key) const
{
    std::vector<Entry> values;
    for (const Section& section : m_sections) {
        if (section.header.empty() || !EqualNoCase(section.key, key))
            continue;
        for (const std::string& line : section.lines) {
            auto entry = ParseValue(line);
            // Of duplicate names the first wins.
            if (entry && std::none_of(values.begin(), values.end(),
                                      [&](const Entry& known) { return EqualNoCase(known.name, entry->name); }))
                values.push_back(std::move(*entry));
        }
    }
    return values;
}

std::optional<RegistryValue> RegistryDocument::Decode(const Entry& entry)
{
    const auto* type = std::find_if(std::begin(typeNames), std::end(typeNames),
                                    [&](const TypeName& known) { return known.name == entry.type; });
    if (type == std::end(typeNames))
        return std::nullopt;
    std::optional<std::string> data;
    if (IsText(type->type))
        data = DataFromText(Unescape(entry.text));
    else if (type->type == REG_DWORD)
        data = DataFromNumber<uint32_t>(entry.text);
    else if (type->type == REG_QWORD)
        data = DataFromNumber<uint64_t>(entry.text);
    else
        data = DataFromHex(entry.text);
    if (!data)
        return std::nullopt;
    return RegistryValue{entry.name, type->type, std::move(*data)};
}

bool RegistryDocument::SetValue(std::wstring_view key, const RegistryValue& value)
{
    const auto* type = std::find_if(std::begin(typeNames), std::end(typeNames),
                                    [&](const TypeName& known) { return known.type == value.type; });
    const auto text = EncodeData(value);
    if (type == std::end(typeNames) || !text)
        return false;
    std::string line = Escape(value.name, ":=;#[");
    if (!type->name.empty())
        line.append(":").append(type->name);
    line.append("=").append(*text);

    Section* target = nullptr;
    for (Section& section : m_sections) {
        if (section.header.empty() || !EqualNoCase(section.key, key))
            continue;
        for (std::string& old : section.lines) {
            const auto entry = ParseValue(old);
            if (entry && EqualNoCase(entry->name, value.name)) {
                old = std::move(line);
                return true;
            }
        }
        target = &section;
    }
    if (target == nullptr)
        target = &AppendSection(key);
    // Insert before the blank lines that separate the next section.
    const auto end = std::find_if(target->lines.rbegin(), target->lines.rend(),
                                  [](const std::string& old) { return !Trimmed(old).empty(); });
    target->lines.insert(end.base(), std::move(line));
    return true;
}

bool RegistryDocument::RemoveValue(std::wstring_view key, std::wstring_view name)
{
    size_t removed = 0;
    for (Section& section : m_sections) {
        if (section.header.empty() || !EqualNoCase(section.key, key))
            continue;
        removed += std::erase_if(section.lines, [name](const std::string& line) {
            const auto entry = ParseValue(line);
            return entry && EqualNoCase(entry->name, name);
        });
    }
    return removed != 0;
}
