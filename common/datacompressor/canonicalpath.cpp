#include "common/datacompressor/canonicalpath.h"

#include "common/errorhandling/results.h"
#include "platform/files.h"

#include <string_view>
#include <vector>

namespace {

constexpr std::wstring_view LongUncPrefix = L"\\\\?\\UNC\\";
constexpr std::wstring_view LongPrefix = L"\\\\?\\";
constexpr std::wstring_view UncPrefix = L"\\\\";

size_t RootPrefixLength(std::wstring_view path, bool strict)
{
    if (path.starts_with(LongUncPrefix))
        return LongUncPrefix.size();
    if (path.starts_with(LongPrefix))
        return strict ? 0 : LongPrefix.size();
    if (path.starts_with(UncPrefix) && path.size() > UncPrefix.size() && path[UncPrefix.size()] != L'?')
        return UncPrefix.size();
    return 0;
}

std::vector<std::wstring_view> SplitAtBackslashes(std::wstring_view path)
{
    std::vector<std::wstring_view> parts;
    for (size_t end; (end = path.find(L'\\')) != path.npos; path.remove_prefix(end + 1))
        parts.push_back(path.substr(0, end));
    parts.push_back(path);
    return parts;
}

std::vector<std::wstring_view> ResolveDots(const std::vector<std::wstring_view>& parts)
{
    std::vector<std::wstring_view> resolved;
    for (const std::wstring_view part : parts) {
        if (part == L"..") {
            if (!resolved.empty())
                resolved.pop_back();
        } else if (part != L".") {
            resolved.push_back(part);
        }
    }
    return resolved;
}

} // namespace

bool SkipPathRootPrefix(const wchar_t* path, const wchar_t** rest, bool strict)
{
    const size_t length = RootPrefixLength(path, strict);
    if (rest)
        *rest = length == 0 ? nullptr : path + length;
    return length != 0;
}

bool CanonicalizePath(const wchar_t* path, std::wstring& canonical)
{
    if (!path || !*path)
        return false;
    const std::wstring_view whole = path;
    const std::wstring_view prefix = whole.substr(0, RootPrefixLength(whole, false));
    const std::wstring_view rest = whole.substr(prefix.size());

    std::wstring result;
    for (const std::wstring_view part : ResolveDots(SplitAtBackslashes(rest))) {
        if (!result.empty())
            result += L'\\';
        result += part;
    }
    if (rest.starts_with(L'\\'))
        result.insert(0, 1, L'\\');
    if (!result.empty() && rest.ends_with(L'\\') && !result.ends_with(L'\\'))
        result += L'\\';
    canonical = std::wstring(prefix) + result;
    return true;
}

std::wstring CombineCanonicalPath(const std::wstring& folder, const std::wstring& relativePath)
{
    std::wstring joined = folder;
    if (!joined.empty() && !EndsWithBackslash(joined))
        joined += L'\\';
    joined.append(relativePath, relativePath.starts_with(L'\\') ? 1 : 0);

    std::wstring canonical;
    if (!CanonicalizePath(joined.c_str(), canonical))
        ThrowHR(E_INVALIDARG);
    return canonical;
}

bool EndsWithBackslash(const std::wstring& text)
{
    return text.ends_with(L'\\');
}

bool FolderExists(const std::wstring& path, bool throwing)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES)
        return (attributes & FILE_ATTRIBUTE_DIRECTORY) != 0;
    const DWORD error = GetLastError();
    if (throwing && !IsMissingFileError(error))
        ThrowHR(HRESULT_FROM_WIN32(error));
    return false;
}
