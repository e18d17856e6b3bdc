#pragma once
// A temporary folder for layout documents that refer to each other.

#include "platform/files.h"
#include "tests/zri/support/shortlayout.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

class LayoutFolder {
public:
    LayoutFolder()
    {
        std::string pattern = std::filesystem::temp_directory_path() / "layoutsXXXXXX";
        if (!mkdtemp(pattern.data()))
            throw std::runtime_error("cannot create " + pattern);
        m_path = pattern;
    }
    ~LayoutFolder() { std::filesystem::remove_all(m_path); }
    LayoutFolder(const LayoutFolder&) = delete;
    LayoutFolder& operator=(const LayoutFolder&) = delete;

    const std::filesystem::path& Path() const { return m_path; }

    // Both return the file's path as the loader takes it.
    std::wstring Write(const std::string& name, std::string_view shortLayout) const
    {
        return WriteBytes(name, ExpandShortLayout(shortLayout));
    }
    std::wstring WriteBytes(const std::string& name, std::string_view bytes) const
    {
        const std::filesystem::path file = m_path / name;
        std::filesystem::create_directories(file.parent_path());
        std::ofstream(file, std::ios::binary) << bytes;
        return PathFromLocal(file.string());
    }

private:
    std::filesystem::path m_path;
};
