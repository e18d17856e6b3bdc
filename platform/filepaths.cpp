// The two forms of a path, and joining paths as text.

#include "platform/files.h"
#include "platform/text.h"

#include <cerrno>
#include <unistd.h>
#include <vector>

namespace {

// A file name here is any bytes but "/" and 0. Bytes that the inner form cannot hold as they are (a backslash, what is
// no UTF-8, and the private characters themselves) travel as U+EF00 + byte. That survives a UTF-8 file, too.
constexpr wchar_t privateBytes = 0xEF00;

constexpr bool IsPrivateByte(wchar_t character)
{
    return character == privateBytes + L'\\' || (character >= privateBytes + 0x80 && character <= privateBytes + 0xFF);
}

constexpr bool IsSeparator(wchar_t character)
{
    return character == L'\\' || character == L'/';
}

// The length of the character at the start of `bytes`, or 0 when it cannot travel as it is.
size_t PlainLength(std::string_view bytes)
{
    const uint8_t lead = uint8_t(bytes[0]);
    const size_t length = lead < 0x80 ? 1 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    const std::wstring character = WideFromUtf8(bytes.substr(0, length));
    if (character.size() != 1 || IsPrivateByte(character[0]))
        return 0;
    const bool replaced = character[0] == 0xFFFD && !bytes.starts_with("\xEF\xBF\xBD");
    return replaced ? 0 : length;
}

// Folds ".", ".." and repeated separators. Nothing lies above the root; a relative path keeps its leading "..".
std::wstring FoldPath(std::wstring_view path)
{
    const bool absolute = !path.empty() && IsSeparator(path[0]);
    std::wstring folded = path.starts_with(L"\\\\") ? L"\\\\" : absolute ? L"\\" : L"";
    const size_t root = folded.size();
    std::vector<size_t> starts; // of the parts that a ".." takes away
    bool endsInSeparator = false;
    for (size_t position = 0; position < path.size();) {
        const size_t end = std::min(path.find_first_of(L"\\/", position), path.size());
        const std::wstring_view part = path.substr(position, end - position);
        position = end + 1;
        if (part.empty())
            continue;
        endsInSeparator = end < path.size() && part != L"." && part != L"..";
        if (part == L".")
            continue;
        if (part == L"..") {
            if (!starts.empty()) {
                folded.resize(starts.back());
                starts.pop_back();
                continue;
            }
            if (absolute)
                continue;
        } else {
            starts.push_back(folded.size());
        }
        if (folded.size() > root)
            folded += L'\\';
        folded += part;
    }
    if (folded.empty())
        return L".";
    if (endsInSeparator && folded.size() > root)
        folded += L'\\';
    return folded;
}

} // namespace

std::string LocalPath(std::wstring_view path)
{
    std::string local;
    size_t start = 0;
    for (size_t i = 0; i < path.size(); ++i) {
        const bool privateByte = IsPrivateByte(path[i]);
        if (path[i] != L'\\' && !privateByte)
            continue;
        local += Utf8FromWide(path.substr(start, i - start));
        local += privateByte ? char(path[i] - privateBytes) : '/';
        start = i + 1;
    }
    return local + Utf8FromWide(path.substr(start));
}

std::wstring PathFromLocal(std::string_view localPath)
{
    std::wstring path;
    path.reserve(localPath.size());
    while (!localPath.empty()) {
        const char first = localPath[0];
        if (first == '/') {
            path += L'\\';
        } else if (first == '\\') {
            path += privateBytes + L'\\';
        } else if (uint8_t(first) < 0x80) {
            path += wchar_t(first);
        } else if (const size_t length = PlainLength(localPath); length != 0) {
            path += WideFromUtf8(localPath.substr(0, length));
            localPath.remove_prefix(length);
            continue;
        } else {
            path += wchar_t(privateBytes + uint8_t(first));
        }
        localPath.remove_prefix(1);
    }
    return path;
}

std::wstring DisplayPath(std::wstring_view path)
{
    return WideFromUtf8(LocalPath(path));
}

std::wstring GetCurrentFolder()
{
    std::string folder(256, '\0');
    while (getcwd(folder.data(), folder.size()) == nullptr) {
        if (errno != ERANGE) {
            FailWithErrno();
            return {};
        }
        folder.resize(folder.size() * 2);
    }
    return PathFromLocal(folder.c_str());
}

std::wstring GetFullPath(std::wstring_view path)
{
    if (path.empty()) {
        FailWith(ERROR_PATH_NOT_FOUND);
        return {};
    }
    if (IsSeparator(path[0]))
        return FoldPath(path);
    const std::wstring folder = GetCurrentFolder();
    return folder.empty() ? folder : FoldPath(folder + L'\\' + std::wstring(path));
}

bool CombinePath(std::wstring_view folder, std::wstring_view name, std::wstring& combined)
{
    if (folder.empty() && name.empty()) {
        FailWith(ERROR_INVALID_PARAMETER);
        return false;
    }
    if (folder.empty() || (!name.empty() && IsSeparator(name[0]))) {
        combined = FoldPath(name);
        return true;
    }
    std::wstring joined(folder);
    if (!name.empty() && !IsSeparator(joined.back()))
        joined += L'\\';
    combined = FoldPath(joined.append(name));
    return true;
}
