#pragma once
// A path as a value type, with comparison, joining and existence checks. Separators are stored as backslashes.

#include <string>
#include <string_view>

class PathString {
public:
    enum class Form {
        File,   // an existing folder gets a trailing backslash
        Folder, // gets a trailing backslash, whether it exists or not
        Entry,  // a name inside an archive; the disk is not accessed
    };

    PathString() = default;
    explicit PathString(std::wstring_view path, Form form = Form::File);

    const std::wstring& Text() const { return m_path; }
    std::string Utf8() const;
    bool IsEmpty() const { return m_path.empty(); }
    void Clear() { m_path.clear(); }

    bool Exists() const;       // always false for a relative path
    bool IsFolder() const;     // checks the disk; a missing path is a folder if it ends in a backslash
    PathString Parent() const; // for a folder, returns the folder itself
    // Resolves "." and "..". A caller that must stay inside this path checks the result.
    PathString Join(const PathString& relative) const;

    bool operator==(const PathString& other) const; // a trailing backslash makes no difference
    bool operator<(const PathString& other) const { return m_path < other.m_path; }

private:
    std::wstring m_path;
};
