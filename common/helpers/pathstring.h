#pragma once
// A path as a value: compared, joined and asked what it names. Inside there are only backslashes.

#include <string>
#include <string_view>

class PathString {
public:
    enum class Form {
        File,   // an existing folder gets a trailing backslash
        Folder, // gets a trailing backslash, whether it exists or not
        Entry,  // a name inside an archive: the disk is not asked
    };

    PathString() = default;
    explicit PathString(std::wstring_view path, Form form = Form::File);

    const std::wstring& Text() const { return m_path; }
    std::string Utf8() const;
    bool IsEmpty() const { return m_path.empty(); }
    void Clear() { m_path.clear(); }

    bool Exists() const;       // a relative path never does
    bool IsFolder() const;     // as the disk says; for a missing path, when it ends in a backslash
    PathString Parent() const; // a folder is its own parent
    // Resolves "." and "..". Whoever must stay inside this path checks the result.
    PathString Join(const PathString& relative) const;

    bool operator==(const PathString& other) const; // a trailing backslash makes no difference
    bool operator<(const PathString& other) const { return m_path < other.m_path; }

private:
    std::wstring m_path;
};
