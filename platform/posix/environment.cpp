#include "platform/environment.h"

#include "platform/files.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <unistd.h>

namespace {

// A private copy of the environment: the C library's table may be reallocated by one thread while another reads it.
// Values are stored as bytes, so a child process receives them unchanged.
class EnvironmentTable {
public:
    // Never destroyed: static destructors may log, and logging reads settings.
    static EnvironmentTable& Instance()
    {
        static NeverDestroyed<EnvironmentTable> table;
        return *table;
    }

    std::optional<std::wstring> Get(std::wstring_view name, bool matchCase)
    {
        const std::lock_guard lock(m_mutex);
        const auto [begin, end] = m_variables.equal_range(name);
        // "http_proxy" and "HTTP_PROXY" may both exist; an exact match takes precedence.
        const auto exact = std::find_if(begin, end, [name](const auto& entry) { return entry.first == name; });
        if (exact == end && (matchCase || begin == end))
            return std::nullopt;
        return WideFromBytes((exact != end ? exact : begin)->second);
    }

    void Set(std::wstring_view name, const wchar_t* value)
    {
        const std::lock_guard lock(m_mutex);
        const auto [begin, end] = m_variables.equal_range(name);
        m_variables.erase(begin, end);
        if (value != nullptr)
            m_variables.emplace(name, BytesFromWide(value));
    }

    std::vector<std::string> Lines()
    {
        const std::lock_guard lock(m_mutex);
        std::vector<std::string> lines;
        lines.reserve(m_variables.size());
        for (const auto& [name, value] : m_variables)
            lines.push_back(BytesFromWide(name) + "=" + value);
        return lines;
    }

private:
    friend class NeverDestroyed<EnvironmentTable>;

    EnvironmentTable()
    {
        for (char** line = environ; line != nullptr && *line != nullptr; ++line) {
            const std::string_view text = *line;
            const size_t equals = text.find('=');
            if (equals != text.npos && equals != 0)
                m_variables.emplace(WideFromBytes(text.substr(0, equals)), text.substr(equals + 1));
        }
    }

    std::mutex m_mutex;
    std::multimap<std::wstring, std::string, LessNoCase> m_variables;
};

std::optional<std::wstring> ExpandedValue(std::wstring_view name)
{
    if (EqualNoCase(name, L"TEMP") || EqualNoCase(name, L"TMP")) {
        std::wstring folder = GetTempFolder();
        if (!folder.empty()) {
            folder.pop_back();
            return folder;
        }
    }
    return GetEnvironmentValue(name);
}

std::wstring_view Trimmed(std::wstring_view text)
{
    constexpr std::wstring_view blanks = L" \t\r";
    const size_t start = std::min(text.find_first_not_of(blanks), text.size());
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

std::wstring_view WithoutQuotes(std::wstring_view text)
{
    const bool quoted = text.size() >= 2 && (text[0] == L'"' || text[0] == L'\'') && text.back() == text[0];
    return quoted ? text.substr(1, text.size() - 2) : text;
}

std::wstring DecodeTextFile(std::string_view bytes)
{
    const bool bigEndian = bytes.starts_with("\xFE\xFF");
    if (!bigEndian && !bytes.starts_with("\xFF\xFE"))
        return WideFromUtf8(bytes.starts_with("\xEF\xBB\xBF") ? bytes.substr(3) : bytes);
    std::u16string units;
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
        const uint8_t first = uint8_t(bytes[i]);
        const uint8_t second = uint8_t(bytes[i + 1]);
        units += char16_t(bigEndian ? first << 8 | second : second << 8 | first);
    }
    return WideFromUtf16(units);
}

} // namespace

std::optional<std::wstring> GetEnvironmentValue(std::wstring_view name, bool matchCase)
{
    return EnvironmentTable::Instance().Get(name, matchCase);
}

BOOL SetEnvironmentVariableW(const wchar_t* name, const wchar_t* value)
{
    const std::wstring_view text = name == nullptr ? std::wstring_view() : name;
    if (text.empty() || text.find(L'=') != text.npos)
        return FailWith(ERROR_INVALID_PARAMETER);
    EnvironmentTable::Instance().Set(text, value);
    return TRUE;
}

std::wstring ExpandEnvironmentStrings(std::wstring_view text)
{
    std::wstring expanded;
    for (;;) {
        const size_t start = text.find(L'%');
        expanded += text.substr(0, start);
        if (start == text.npos)
            return expanded;
        text.remove_prefix(start + 1);
        const size_t length = text.find(L'%');
        const auto value = length == text.npos || length == 0 ? std::nullopt : ExpandedValue(text.substr(0, length));
        if (value) {
            expanded += *value;
            text.remove_prefix(length + 1);
        } else {
            expanded += L'%'; // the next "%" may still begin a name
        }
    }
}

std::vector<std::string> EnvironmentBlock()
{
    return EnvironmentTable::Instance().Lines();
}

std::optional<std::wstring> ReadIniValue(std::wstring_view path, std::wstring_view section, std::wstring_view key)
{
    std::string bytes;
    if (!ReadWholeFile(std::wstring(path).c_str(), bytes))
        return std::nullopt;
    const std::wstring content = DecodeTextFile(bytes);
    std::wstring_view rest = content;
    bool inSection = false;
    while (!rest.empty()) {
        const size_t length = std::min(rest.find(L'\n'), rest.size());
        const std::wstring_view line = Trimmed(rest.substr(0, length));
        rest.remove_prefix(std::min(length + 1, rest.size()));
        if (line.starts_with(L'[')) {
            const size_t end = std::min(line.find(L']'), line.size());
            inSection = EqualNoCase(Trimmed(line.substr(1, end - 1)), section);
        } else if (inSection && !line.starts_with(L';')) {
            const size_t equals = line.find(L'=');
            if (equals != line.npos && EqualNoCase(Trimmed(line.substr(0, equals)), key))
                return std::wstring(WithoutQuotes(Trimmed(line.substr(equals + 1))));
        }
    }
    return std::nullopt;
}
