#pragma once
// The folder inside the destination that holds the files of an unfinished download.
//
// The engine overwrites and deletes what is in it, and other users may be able to write to the destination. So the
// folder must not be a link, and must belong to the user or to the owner of the destination.

#include <string>

class WorkingFolder {
public:
    WorkingFolder() = default;
    explicit operator bool() const { return !m_name.empty(); }

    // Creates the folder when it is missing, and removes all links from it. Throws HRX when the
    // destination does not exist or the folder is not safe to use.
    static WorkingFolder Open(const std::wstring& destFolder, const std::wstring& name);
    // The destination in which a stored working folder lies. Empty unless the path is absolute and ends in `name`.
    static std::wstring GetDestFolderOf(const std::wstring& path, const std::wstring& name);

    // Both are absolute and end in a backslash.
    std::wstring GetPath() const { return m_destFolder + m_name + L'\\'; }
    const std::wstring& GetDestFolder() const { return m_destFolder; }

    void Remove() const; // with all that is in it; does nothing when it does not exist

private:
    std::wstring m_destFolder;
    std::wstring m_name;
};

// Throws HRX with a sentence for the user when the path is a link.
void RefuseLink(const std::wstring& path);
