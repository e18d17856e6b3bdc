#include "tools/appliancedownloader/downloaderui/downloadmaster/workingfolder.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/openfolder.h"

namespace {

void Refuse(const std::wstring& path, const wchar_t* reason)
{
    const std::wstring text = L": " + DisplayPath(path) + L". " + reason + L" Remove it or choose another folder.";
    HRX hr = SetErrorInfoFromHResultWithText(HRESULT_FROM_WIN32(ERROR_ALREADY_EXISTS), text.c_str());
}

DWORD GetOwner(const std::wstring& path)
{
    DWORD owner = 0;
    CheckFileCall(GetFileOwner(path.c_str(), &owner), path);
    return owner;
}

template <class Visit>
void ForEachEntry(const std::wstring& folder, Visit&& visit)
{
    FindFileIterator entries(folder + L'*');
    for (WIN32_FIND_DATAW entry; entries.Next(entry);)
        if (entry.cFileName != L"." && entry.cFileName != L"..")
            visit(folder + entry.cFileName, entry.dwFileAttributes);
}

void RemoveLink(const std::wstring& path, DWORD attributes)
{
    if (attributes & FILE_ATTRIBUTE_REPARSE_POINT)
        CheckFileCall(DeleteFileW(path.c_str()), path);
}

void RemoveEntry(const std::wstring& path, DWORD attributes)
{
    try {
        if ((attributes & FILE_ATTRIBUTE_DIRECTORY) && !(attributes & FILE_ATTRIBUTE_REPARSE_POINT))
            DeleteFolderRecursive(path);
        else
            CheckFileCall(DeleteFileW(path.c_str()), path);
    } catch (const HRX& failure) {
        LogFailed(L"WorkingFolder::Remove", failure);
    }
}

} // namespace

WorkingFolder WorkingFolder::Open(const std::wstring& destFolder, const std::wstring& name, bool mustExist)
{
    if (destFolder.empty() || name.empty())
        ThrowHR(E_INVALIDARG);
    CheckIsFolder(destFolder);

    WorkingFolder folder;
    folder.m_destFolder = GetFullPath(destFolder);
    CheckFileCall(!folder.m_destFolder.empty(), destFolder);
    AppendTrailingSeparator(folder.m_destFolder);

    const std::wstring path = folder.m_destFolder + name;
    LOG(DBG, L"Temp directory:" << path);
    RefuseLink(path);
    if (mustExist)
        CheckIsFolder(path);
    if (!IsDirectory(path)) {
        LOG(DBG, L"Create directory:" << path);
        CheckFileCall(CreateDirectoryW(path.c_str()), path);
    }
    folder.m_path = path + L'\\';
    folder.m_folder = std::make_shared<const FileHandle>(OpenFolder(path.c_str()));
    CheckFileCall(folder.m_folder->IsValid(), path);
    LOG(DBG, L"Its files are reached through " << folder.GetOpenPath());

    const DWORD owner = GetOwner(folder.GetOpenPath());
    if (owner != GetCurrentUserId() && owner != GetOwner(folder.m_destFolder))
        Refuse(path, L"It belongs to another user.");
    ForEachEntry(folder.GetOpenPath(), RemoveLink);
    return folder;
}

std::wstring WorkingFolder::GetDestFolderOf(const std::wstring& path, const std::wstring& name)
{
    const std::wstring folder = path.substr(0, path.find_last_not_of(L"\\/") + 1);
    return !IsRelativePath(folder) && GetFileName(folder) == name ? GetFolderOfPath(folder) : std::wstring();
}

std::wstring WorkingFolder::GetOpenPath() const
{
    return PathThroughFolder(m_folder->Get());
}

void WorkingFolder::Remove()
{
    if (!*this)
        return;
    try {
        ForEachEntry(GetOpenPath(), RemoveEntry);
        const std::wstring path = ResolveOpenFolder(GetOpenPath());
        CheckFileCall(RemoveDirectoryW(path.c_str()) || !PathExists(path), path);
    } catch (const HRX& failure) {
        LogFailed(L"WorkingFolder::Remove", failure);
    }
    Close();
}

void WorkingFolder::Close()
{
    m_folder.reset();
}

void RefuseLink(const std::wstring& path)
{
    if (IsLink(path))
        Refuse(path, L"It is a link, and a download is not written through links.");
}

void CheckIsFolder(const std::wstring& path)
{
    const DWORD attributes = GetFileAttributesW(path.c_str());
    const bool exists = attributes != INVALID_FILE_ATTRIBUTES;
    if (exists && (attributes & FILE_ATTRIBUTE_DIRECTORY))
        return;
    if (exists || GetLastError() == ERROR_FILE_NOT_FOUND)
        SetLastError(ERROR_PATH_NOT_FOUND); // the message must speak of a folder
    CheckFileCall(FALSE, path);
}
