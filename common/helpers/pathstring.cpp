#include "common/helpers/pathstring.h"

#include "common/helpers/paths.h"
#include "platform/text.h"

#include <algorithm>

namespace {

std::wstring_view WithoutTrailingBackslash(std::wstring_view path)
{
    if (path.ends_with(L'\\'))
        path.remove_suffix(1);
    return path;
}

} // namespace

PathString::PathString(std::wstring_view path, Form form) : m_path(path)
{
    std::replace(m_path.begin(), m_path.end(), L'/', L'\\');
    if (form == Form::Folder || (form == Form::File && Exists() && IsDirectory(m_path)))
        EnsureTrailingBackslash(m_path);
}

std::string PathString::Utf8() const
{
    return Utf8FromWide(m_path);
}

bool PathString::Exists() const
{
    return !IsRelativePath(m_path) && PathExists(m_path);
}

bool PathString::IsFolder() const
{
    return Exists() ? IsDirectory(m_path) : m_path.ends_with(L'\\');
}

PathString PathString::Parent() const
{
    return IsFolder() ? *this : PathString(GetFolderOfPath(m_path), Form::Entry);
}

PathString PathString::Join(const PathString& relative) const
{
    std::wstring_view name = relative.m_path;
    if (name.starts_with(L'\\'))
        name.remove_prefix(1);
    return PathString(PathCombine(m_path, std::wstring(name)), Form::Entry);
}

bool PathString::operator==(const PathString& other) const
{
    return WithoutTrailingBackslash(m_path) == WithoutTrailingBackslash(other.m_path);
}
