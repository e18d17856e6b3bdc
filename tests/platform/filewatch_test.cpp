#include "platform/filewatch.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>

namespace {

namespace fs = std::filesystem;

TEST(FileWatch, DistinguishesOwnWritesFromForeignOnes)
{
    const fs::path path = fs::temp_directory_path() / "watched";
    const fs::path other = fs::temp_directory_path() / "replacement";
    std::fstream keptOpen;
    const auto resize = [&] {
        // A file system with a coarse clock may give two changes the same time.
        for (const auto before = fs::last_write_time(path); fs::last_write_time(path) == before;)
            fs::resize_file(path, fs::file_size(path) + 1);
    };
    const auto replace = [&] {
        fs::copy_file(path, other);
        fs::rename(other, path);
    };
    const struct {
        const char* name;
        std::function<void()> action;
        bool noticed;
        bool takenOver;
    } cases[] = {
        {"read", [&] { std::ifstream(path).get(); }, false, false},
        {"closed by a writer, whose write the times do not show", [&] { std::fstream(path).close(); }, true, true},
        {"replaced", replace, true, true},
        {"changed without being opened", resize, true, false},
        {"kept open by a writer, whose write the times do not show", [&] { keptOpen.open(path); }, true, false},
    };
    for (const auto& [name, action, noticed, takenOver] : cases) {
        const std::wstring systemPath = PathFromLocal(path.string());
        const std::unique_ptr<HandleObject> file(CreateFileW(systemPath.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS, 0));
        FileWatch watch(file.get(), systemPath);
        EXPECT_TRUE(watch.Write("before", 6));
        action();
        EXPECT_TRUE(watch.Write("after", 5));
        EXPECT_EQ(watch.WasChangedByOthers(), noticed) << name;
        EXPECT_EQ(watch.WasTakenOver(), takenOver) << name;
    }
}

TEST(FileWatch, DoubtsAFileThatHasLostItsContent)
{
    const fs::path path = fs::temp_directory_path() / "watched";
    std::ofstream(path) << std::string(100'000, 'x');
    const std::wstring systemPath = PathFromLocal(path.string());
    const std::unique_ptr<HandleObject> file(CreateFileW(systemPath.c_str(), GENERIC_WRITE, 0, OPEN_EXISTING, 0));
    EXPECT_FALSE(FileWatch(file.get(), systemPath).WasChangedByOthers());
    fs::resize_file(path, 0);
    fs::resize_file(path, 100'000);
    EXPECT_TRUE(FileWatch(file.get(), systemPath).WasChangedByOthers()) << "as when it happens during a write";
}

} // namespace
