#include "platform/posix/resourcefile.h"

#include "platform/errors.h"

#include <fcntl.h>
#include <link.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <optional>

namespace {

using Bytes = ResourceFile::Bytes;

Bytes MapFile(const std::string& localPath)
{
    const int file = open(localPath.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return {};
    struct stat status;
    void* mapped = MAP_FAILED;
    if (fstat(file, &status) == 0 && S_ISREG(status.st_mode) && status.st_size > 0)
        mapped = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
    close(file);
    if (mapped == MAP_FAILED)
        return {};
    return {static_cast<const std::byte*>(mapped), size_t(status.st_size)};
}

Bytes Part(Bytes whole, uint64_t offset, uint64_t size)
{
    return offset <= whole.size() && size <= whole.size() - offset ? whole.subspan(offset, size) : Bytes();
}

template <typename T>
std::optional<T> Read(Bytes bytes, uint64_t offset)
{
    const Bytes part = Part(bytes, offset, sizeof(T));
    if (part.empty())
        return std::nullopt;
    T value;
    std::memcpy(&value, part.data(), sizeof(T));
    return value;
}

std::string_view ReadText(Bytes bytes, uint64_t offset)
{
    const Bytes rest = offset < bytes.size() ? bytes.subspan(offset) : Bytes();
    const std::string_view text(reinterpret_cast<const char*>(rest.data()), rest.size());
    return text.substr(0, text.find('\0'));
}

Bytes FindSection(Bytes file, std::string_view name)
{
    const auto header = Read<ElfW(Ehdr)>(file, 0);
    if (!header || std::memcmp(header->e_ident, ELFMAG, SELFMAG) != 0)
        return {};
    const auto sectionAt = [&](size_t index) {
        return Read<ElfW(Shdr)>(file, header->e_shoff + index * sizeof(ElfW(Shdr)));
    };
    const auto nameSection = sectionAt(header->e_shstrndx);
    if (!nameSection)
        return {};
    const Bytes names = Part(file, nameSection->sh_offset, nameSection->sh_size);
    for (size_t i = 0; i < header->e_shnum; ++i) {
        const auto section = sectionAt(i);
        if (section && ReadText(names, section->sh_name) == name)
            return Part(file, section->sh_offset, section->sh_size);
    }
    return {};
}

std::wstring WithoutEscapes(std::wstring_view text)
{
    std::wstring plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != L'\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const wchar_t escaped = text[++i];
        plain += escaped == L'n' ? L'\n' : escaped == L'r' ? L'\r' : escaped == L't' ? L'\t' : escaped;
    }
    return plain;
}

// Lines such as "128 DownloadManager" or "0x80040201 Invalid item path"; "\n", "\r", "\t" and "\\" are escapes. Lines
// that do not begin with a number (empty lines, "#" comments) are ignored.
std::map<uint32_t, std::wstring> ParseTable(Bytes bytes)
{
    std::map<uint32_t, std::wstring> table;
    const std::wstring content = WideFromUtf8({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (std::wstring_view rest = content; !rest.empty();) {
        const std::wstring_view line = rest.substr(0, rest.find(L'\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        TextNumberEnd end;
        const uint32_t number = TextToUInt32(line, 0, &end);
        if (end.length > 0 && end.length < line.size())
            table[number] = WithoutEscapes(line.substr(end.length + 1));
    }
    return table;
}

} // namespace

ResourceFile::ResourceFile(const std::string& localPath)
{
    ReadSection(FindSection(MapFile(localPath), "resources")); // stays mapped, see Find
    for (const auto& [type, resources] : m_resources) {
        if (!type.ends_with(L"TABLE"))
            continue;
        for (const auto& [name, bytes] : resources)
            m_tables[type].merge(ParseTable(bytes));
    }
}

// The records that cmake/Resources.cmake writes: the size, type and name with their terminators, then the bytes, which
// begin and end at a multiple of 8.
void ResourceFile::ReadSection(Bytes section)
{
    const auto aligned = [](uint64_t offset) { return (offset + 7) & ~uint64_t(7); };
    uint64_t offset = 0;
    while (const auto size = Read<uint64_t>(section, offset)) {
        const std::string_view type = ReadText(section, offset + sizeof(*size));
        const std::string_view name = ReadText(section, offset + sizeof(*size) + type.size() + 1);
        const uint64_t start = aligned(offset + sizeof(*size) + type.size() + 1 + name.size() + 1);
        if (start > section.size() || *size > section.size() - start)
            break;
        m_resources[WideFromUtf8(type)][WideFromUtf8(name)] = section.subspan(start, *size);
        offset = aligned(start + *size);
    }
}

Bytes ResourceFile::Find(std::wstring_view type, std::wstring_view name) const
{
    const auto resources = m_resources.find(type);
    if (resources == m_resources.end()) {
        FailWith(ERROR_RESOURCE_TYPE_NOT_FOUND);
        return {};
    }
    const auto resource = resources->second.find(name);
    if (resource == resources->second.end()) {
        FailWith(ERROR_RESOURCE_NAME_NOT_FOUND);
        return {};
    }
    return resource->second;
}

std::wstring ResourceFile::FindText(std::wstring_view table, uint32_t number) const
{
    const auto texts = m_tables.find(table);
    if (texts == m_tables.end())
        return {};
    const auto text = texts->second.find(number);
    return text == texts->second.end() ? std::wstring() : text->second;
}
