#include "common/helpers/paths.h"

#include "common/errorhandling/results.h"
#include "common/helpers/pathstring.h"
#include "platform/environment.h"

#include <gmock/gmock.h>

#include <sched.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

namespace {

HRESULT CodeOf(const auto& call)
{
    try {
        call();
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

// A new folder for each test, as an internal path and as a local path.
class Folders : public testing::Test {
protected:
    Folders()
    {
        std::filesystem::remove_all(local);
        std::filesystem::create_directories(local);
    }
    void MakeFile(const std::string& name) { std::ofstream(local / name) << "text"; }

    const std::filesystem::path local = std::filesystem::temp_directory_path() / "paths";
    const std::wstring folder = PathFromLocal(local.string());
};

TEST(Paths, AreTakenApart)
{
    EXPECT_EQ(GetFolderOfPath(L"\\a/b\\c.d"), L"\\a/b\\");
    EXPECT_EQ(GetFolderOfPath(L"c.d"), L"");
    EXPECT_EQ(GetFileName(L"\\a.b\\file", true), L"file");
    EXPECT_EQ(GetFileName(L"\\a\\archive.tar.gz", true), L"archive.tar");
    EXPECT_EQ(GetFileNameAndExtension(std::wstring(300, L'd') + L"\\c.d"), L"c.d");
    EXPECT_THAT(SplitPathComponents(L"a\\b//c\\"), testing::ElementsAre(L"a", L"b", L"c"));
    const PathParts parts = SplitPath(L"C:\\a\\b.c.d");
    EXPECT_EQ(parts.drive + L"|" + parts.folder + L"|" + parts.name + L"|" + parts.extension, L"C:|\\a\\|b.c|.d");
}

TEST(Paths, AreJoined)
{
    std::wstring path = L"\\a/";
    AppendTrailingSeparator(path);
    EXPECT_EQ(path, L"\\a/");
    EnsureTrailingBackslash(path);
    EXPECT_EQ(path, L"\\a/\\");
    EXPECT_EQ(PathCombine(L"", L""), L"");
    EXPECT_EQ(PathCombine(L"\\a\\", L""), L"\\a\\");
    EXPECT_EQ(PathCombine(L"\\a", L"..\\b"), L"\\b");
    EXPECT_EQ(PathCombine(L"\\a", L"\\b"), L"\\b");

    const std::wstring longText(300, L'x');
    SetEnvironmentVariableW(L"LongText", longText.c_str());
    EXPECT_EQ(ExpandEnvironmentText(L"%longtext%\\%NoSuchName%"), longText + L"\\%NoSuchName%");
    EXPECT_TRUE(FileExists(GetProgramPath()));
    EXPECT_EQ(GetProgramFolder() + GetFileName(GetProgramPath()), GetProgramPath());
}

TEST(Paths, AreRelativeOrNot)
{
    for (const wchar_t* path : {L"", L"a\\b", L"\\\\server\\share", L"\\\\?\\UNC\\server\\share", L"1:\\a"})
        EXPECT_TRUE(IsRelativePath(path)) << testing::PrintToString(path);
    for (const wchar_t* path : {L"\\a", L"/a", L"C:\\a", L"c:a", L"\\\\?\\C:\\a"})
        EXPECT_FALSE(IsRelativePath(path)) << testing::PrintToString(path);
}

TEST_F(Folders, DistinguishFilesFromFolders)
{
    MakeFile("file");
    EXPECT_TRUE(FileExists(folder + L"\\file", true));
    EXPECT_FALSE(FileExists(folder));
    EXPECT_EQ(CodeOf([&] { FileExists(folder, true); }), E_ACCESSDENIED);
    EXPECT_FALSE(FileExists(folder + L"\\missing\\file", true));
    EXPECT_FALSE(FileExists(folder + L"\\file\\below", true));
    EXPECT_TRUE(IsDirectory(folder));
    EXPECT_FALSE(IsDirectory(folder + L"\\file"));
    EXPECT_FALSE(PathExists(L""));
}

TEST_F(Folders, AreMadeByManyAtOnce)
{
    const std::wstring deep = folder + L"\\a/b\\c\\d\\e\\f";
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] { EXPECT_EQ(CodeOf([&] { CreateFolderRecursive(deep); }), S_OK); });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_TRUE(std::filesystem::is_directory(local / "a/b/c/d/e/f"));

    MakeFile("file");
    EXPECT_NE(CodeOf([&] { CreateFolderRecursive(folder + L"\\file\\below"); }), S_OK);
    CreateFolderRecursive(folder + L"\\file\\below", true);
}

TEST_F(Folders, AreDeletedWithoutFollowingLinks)
{
    std::filesystem::create_directories(local / "tree/below");
    std::filesystem::create_directory(local / "kept");
    MakeFile("kept/file");
    MakeFile("tree/below/..\\..\\kept\\file"); // one name, with backslashes
    std::filesystem::create_symlink(local / "kept", local / "tree/link");
    DeleteFolderRecursive(folder + L"\\tree");
    EXPECT_FALSE(std::filesystem::exists(local / "tree"));
    EXPECT_TRUE(std::filesystem::exists(local / "kept/file"));
    EXPECT_NE(CodeOf([&] { DeleteFolderRecursive(folder + L"\\tree"); }), S_OK);
}

TEST_F(Folders, ThatAreLinksAreRemovedAndNotEmptied)
{
    std::filesystem::create_directory(local / "kept");
    MakeFile("kept/file");
    for (const wchar_t* path : {L"\\link", L"\\link\\"}) {
        std::filesystem::create_symlink(local / "kept", local / "link");
        DeleteFolderRecursive(folder + path);
        EXPECT_FALSE(std::filesystem::is_symlink(local / "link"));
        EXPECT_TRUE(std::filesystem::exists(local / "kept/file"));
    }
}

TEST_F(Folders, WithoutANameAreNotDeleted)
{
    std::filesystem::create_directories(local / "kept/below");
    for (const wchar_t* path : {L"\\kept\\.", L"\\kept\\below\\.."})
        EXPECT_EQ(CodeOf([&] { DeleteFolderRecursive(folder + path); }), E_INVALIDARG);

    // Without the check these paths empty the root folder, so they are tried only in a child with a root of its own.
    constexpr int NotConfined = 2;
    const pid_t child = fork();
    if (child == 0) {
        if ((chroot(local.c_str()) != 0 && (unshare(CLONE_NEWUSER) != 0 || chroot(local.c_str()) != 0)) ||
            chdir("/") != 0)
            _exit(NotConfined);
        const auto isRefused = [](const wchar_t* path) {
            return CodeOf([&] { DeleteFolderRecursive(path); }) == E_INVALIDARG;
        };
        _exit(isRefused(L"") && isRefused(L"\\") ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_TRUE(std::filesystem::exists(local / "kept/below"));
    if (WEXITSTATUS(status) == NotConfined)
        GTEST_SKIP() << "needs the right to change the root folder";
    EXPECT_EQ(status, 0);
}

TEST_F(Folders, AreWalked)
{
    WIN32_FIND_DATAW entry;
    FindFileIterator nothing(folder + L"\\missing*");
    EXPECT_FALSE(nothing.Next(entry));
    EXPECT_FALSE(nothing.Next(entry));

    MakeFile("file");
    std::vector<std::wstring> names;
    for (FindFileIterator entries(folder + L"\\*"); entries.Next(entry);)
        names.push_back(entry.cFileName);
    EXPECT_THAT(names, testing::UnorderedElementsAre(L".", L"..", L"file"));
}

TEST_F(Folders, PathStringKnowsWhatItNames)
{
    MakeFile("file");
    const PathString here(folder);
    EXPECT_EQ(here.Text(), folder + L"\\");
    EXPECT_EQ(here, PathString(folder, PathString::Form::Entry));
    EXPECT_TRUE(here.Exists() && here.IsFolder());
    EXPECT_EQ(here.Parent(), here);

    const PathString file = here.Join(PathString(L"/a/../file", PathString::Form::Entry));
    EXPECT_EQ(file.Text(), folder + L"\\file");
    EXPECT_TRUE(file.Exists() && !file.IsFolder());
    EXPECT_EQ(file.Parent(), here);
    EXPECT_FALSE(file == here || PathString(L"file").Exists());
    EXPECT_TRUE(PathString(L"a/b", PathString::Form::Folder).IsFolder());
}

} // namespace
