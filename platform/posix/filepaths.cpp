// Conversion between the two forms of a path, and joining paths.

#include "platform/files.h"
#include "platform/openfolder.h"
#include "platform/text.h"

#include <cerrno>
#include <filesystem>
#include <unistd.h>
#include <vector>

namespace {

constexpr bool IsSeparator(wchar_t character)
{
    return character == L'\\' || character == L'/';
}

// Resolves ".", ".." and repeated separators. ".." stops at the root; a relative path keeps its leading "..".
std::wstring FoldPath(std::wstring_view path)
{
    const bool absolute = !path.empty() && IsSeparator(path[0]);
    std::wstring folded = path.starts_with(L"\\\\") ? L"\\\\" : absolute ? L"\\" : L"";
    const size_t root = folded.size();
    std::vector<size_t> starts; // offsets of the components that a ".." can remove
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

// Resolves an absolute path on the disk up to its last "..". Returns it unchanged when that folder does not exist.
std::wstring ResolveParentSteps(const std::wstring& path)
{
    const std::string local = LocalPath(path);
    constexpr std::string_view Step = "/../";
    const size_t lastStep = (local + '/').rfind(Step);
    if (lastStep == local.npos)
        return path;
    const size_t end = lastStep + Step.size() - 1;
    std::error_code error;
    const std::filesystem::path resolved = std::filesystem::canonical(local.substr(0, end), error);
    return error ? path : PathFromLocal(resolved.string() + local.substr(end));
}

constexpr std::wstring_view OpenFiles = L"\\proc\\self\\fd\\";

std::wstring WithLocalSeparators(std::wstring_view path)
{
    std::wstring text(path);
    for (wchar_t& character : text)
        character = character == L'\\' ? L'/' : character == PlainBackslash ? L'\\' : character;
    return text;
}

} // namespace

std::wstring PathThroughFolder(HANDLE folder)
{
    return std::wstring(OpenFiles) + std::to_wstring(FileDescriptor(folder)) + L'\\';
}

std::wstring ResolveOpenFolder(std::wstring_view path)
{
    if (path.starts_with(OpenFiles)) {
        const size_t end = std::min(path.find(L'\\', OpenFiles.size()), path.size());
        std::error_code error;
        const std::filesystem::path folder = std::filesystem::read_symlink(LocalPath(path.substr(0, end)), error);
        if (!error)
            return PathFromLocal(folder.string()).append(path.substr(end));
    }
    return std::wstring(path);
}

std::string LocalPath(std::wstring_view path)
{
    return BytesFromWide(WithLocalSeparators(path));
}

std::wstring PathFromLocal(std::string_view localPath)
{
    return PathFromDisplay(WideFromBytes(localPath));
}

std::wstring DisplayPath(std::wstring_view path)
{
    return WithLocalSeparators(ResolveOpenFolder(path));
}

std::wstring PathFromDisplay(std::wstring_view text)
{
    std::wstring path(text);
    for (wchar_t& character : path)
        character = character == L'/' ? L'\\' : character == L'\\' ? PlainBackslash : character;
    return path;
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
    std::wstring absolute(path);
    if (!IsSeparator(path[0])) {
        const std::wstring folder = GetCurrentFolder();
        if (folder.empty())
            return {};
        absolute = folder + L'\\' + absolute;
    }
    std::wstring folded = FoldPath(ResolveParentSteps(absolute));
    if (folded.starts_with(L"\\\\")) // "//tmp" is a local folder, not a network share
        folded.erase(0, 1);
    return folded;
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
