#pragma once
// The folder inside the destination that holds the files of an unfinished download.
//
// The engine overwrites and deletes what is in it, and other users may be able to write to the destination. So the
// folder must not be a link, and must belong to the user or to the owner of the destination. It is kept open, and all
// its files are reached through the open folder: another one that takes its place later is never touched.

#include "common/helpers/paths.h"

#include <memory>
#include <string>

class WorkingFolder {
public:
    WorkingFolder() = default;
    explicit operator bool() const { return bool(m_folder); }

    // Creates the folder when it is missing, unless it `mustExist`: without its disk, an empty mount point can stand in
    // the place of the destination. Removes all links from the folder. Throws HRX when the destination does not exist
    // or the folder is not safe to use.
    static WorkingFolder Open(const std::wstring& destFolder, const std::wstring& name, bool mustExist);
    // The destination in which a stored working folder lies. Empty unless the path is absolute and ends in `name`.
    static std::wstring GetDestFolderOf(const std::wstring& path, const std::wstring& name);

    // All are absolute and end in a backslash.
    const std::wstring& GetDestFolder() const { return m_destFolder; }
    const std::wstring& GetPath() const { return m_path; } // under which a later run finds the folder
    std::wstring GetOpenPath() const;                      // for its files; valid while the folder is open

    // Removes the folder with all that is in it. What cannot be removed is logged. The object is empty then.
    void Remove();
    void Close(); // the object is empty then

private:
    std::wstring m_destFolder;
    std::wstring m_path;
    std::shared_ptr<const FileHandle> m_folder;
};

// Throw HRX with a sentence for the user: when the path is a link, or when it is no folder that can be reached.
void RefuseLink(const std::wstring& path);
void CheckIsFolder(const std::wstring& path);
