#include "platform/files.h"

#include "platform/environment.h"
#include "platform/openfolder.h"
#include "platform/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <sys/stat.h>
#include <unistd.h>

namespace {

class Files : public testing::Test {
protected:
    Files()
    {
        std::string folder = LocalPath(GetTempFolder()) + "files-XXXXXX";
        m_local = mkdtemp(folder.data());
        m_folder = PathFromLocal(folder) + L"\\";
    }
    ~Files() override { std::filesystem::remove_all(m_local); }

    void Write(const std::string& name, const std::string& text) { std::ofstream(m_local / name) << text; }
    std::string Read(const std::string& name)
    {
        std::string content = "missing";
        ReadWholeFile((m_folder + PathFromLocal(name)).c_str(), content);
        return content;
    }
    HANDLE Open(const std::wstring& name, DWORD access, DWORD disposition)
    {
        return CreateFileW((m_folder + name).c_str(), access, 0, disposition, FILE_ATTRIBUTE_NORMAL);
    }
    // The last error of a call that must fail.
    static DWORD ErrorOf(BOOL result)
    {
        EXPECT_FALSE(result);
        return result ? 0 : GetLastError();
    }

    std::filesystem::path m_local;
    std::wstring m_folder;
};

TEST_F(Files, NamesFromAFolderNeverPointOutsideIt)
{
    // Not UTF-8, a backslash, and the private characters themselves.
    const std::vector<std::string> names = {"..\\victim",    "\\",           "gr\xC3\xBC\xC3\x9F",
                                            "latin\xFC\xE9", "\xC3",         "\xEE\xBD\x9C",
                                            "\xEE\xBE\x80",  "\xEF\xBF\xBD", "a b"};
    Write("victim", "safe");
    std::filesystem::create_directory(m_local / "in");
    for (const std::string& name : names)
        Write("in/" + name, name);

    WIN32_FIND_DATAW data;
    FindHandle* const find = FindFirstFileW((m_folder + L"in\\*").c_str(), &data);
    ASSERT_NE(find, INVALID_FIND_HANDLE);
    std::vector<std::string> found;
    do {
        if ((data.dwFileAttributes & FILE_ATTRIBUTE_DIRECTORY) != 0)
            continue;
        EXPECT_EQ(data.cFileName.find_first_of(L"\\/"), std::wstring::npos);
        const std::wstring path = m_folder + L"in/" + data.cFileName;
        std::string content;
        EXPECT_TRUE(ReadWholeFile(path.c_str(), content));
        EXPECT_EQ(data.nFileSize, content.size());
        EXPECT_TRUE(DeleteFileW(path.c_str()));
        found.push_back(content);
    } while (FindNextFileW(find, &data));
    EXPECT_EQ(GetLastError(), ERROR_NO_MORE_FILES);
    EXPECT_TRUE(FindClose(find));
    EXPECT_THAT(found, testing::UnorderedElementsAreArray(names));
    EXPECT_TRUE(RemoveDirectoryW((m_folder + L"in").c_str()));
    EXPECT_EQ(Read("victim"), "safe");
}

TEST_F(Files, FailuresHaveDistinctCodes)
{
    Write("file", "text");
    std::filesystem::create_directories(m_local / "folder/inner");
    std::filesystem::create_symlink("folder", m_local / "link");
    std::filesystem::create_symlink("nowhere", m_local / "dangling");
    const auto path = [this](const wchar_t* name) { return m_folder + name; };

    const std::map<const wchar_t*, std::pair<DWORD, DWORD>> attributes = {
        {L"file", {FILE_ATTRIBUTE_NORMAL, 0}},
        {L"folder\\", {FILE_ATTRIBUTE_DIRECTORY, 0}},
        {L"link", {FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT, 0}},
        {L"link\\", {FILE_ATTRIBUTE_DIRECTORY | FILE_ATTRIBUTE_REPARSE_POINT, 0}},
        {L"dangling", {FILE_ATTRIBUTE_REPARSE_POINT, 0}},
        {L"missing", {INVALID_FILE_ATTRIBUTES, ERROR_FILE_NOT_FOUND}},
        {L"missing\\", {INVALID_FILE_ATTRIBUTES, ERROR_FILE_NOT_FOUND}},
        {L"missing\\file", {INVALID_FILE_ATTRIBUTES, ERROR_PATH_NOT_FOUND}},
        {L"file\\file", {INVALID_FILE_ATTRIBUTES, ERROR_PATH_NOT_FOUND}},
        {L"file\\", {INVALID_FILE_ATTRIBUTES, ERROR_PATH_NOT_FOUND}},
    };
    for (const auto& [name, expected] : attributes) {
        SetLastError(0);
        EXPECT_EQ(GetFileAttributesW(path(name).c_str()), expected.first) << LocalPath(name);
        EXPECT_EQ(GetLastError(), expected.second) << LocalPath(name);
    }
    EXPECT_EQ(GetFileAttributesW(L""), INVALID_FILE_ATTRIBUTES);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);

    EXPECT_EQ(ErrorOf(CreateDirectoryW(L"")), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(ErrorOf(CreateDirectoryW(path(L"folder").c_str())), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(ErrorOf(CreateDirectoryW(path(L"a\\b").c_str())), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(ErrorOf(RemoveDirectoryW(path(L"folder").c_str())), ERROR_DIR_NOT_EMPTY);
    EXPECT_EQ(ErrorOf(RemoveDirectoryW(path(L"file").c_str())), ERROR_PATH_NOT_FOUND);
    EXPECT_EQ(ErrorOf(DeleteFileW(path(L"folder").c_str())), ERROR_ACCESS_DENIED);
    EXPECT_EQ(ErrorOf(MoveFileW(path(L"file").c_str(), path(L"folder").c_str())), ERROR_ALREADY_EXISTS);
    EXPECT_EQ(ErrorOf(MoveFileW(path(L"missing").c_str(), path(L"new").c_str())), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(ErrorOf(ReplaceFileW(path(L"missing").c_str(), path(L"file").c_str(), nullptr)), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(ErrorOf(ReadFile(INVALID_HANDLE_VALUE, nullptr, 0, nullptr)), ERROR_INVALID_HANDLE);

    ASSERT_EQ(mkfifo(LocalPath(path(L"pipe")).c_str(), 0600), 0);
    for (const DWORD access : {GENERIC_READ, GENERIC_WRITE}) {
        for (const wchar_t* name : {L"folder", L"pipe"}) {
            EXPECT_EQ(Open(name, access, OPEN_EXISTING), INVALID_HANDLE_VALUE);
            EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
        }
    }
    EXPECT_EQ(Open(L"file", GENERIC_WRITE, CREATE_NEW), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_EXISTS);

    WIN32_FIND_DATAW data;
    EXPECT_EQ(FindFirstFileW(path(L"*.iso").c_str(), &data), INVALID_FIND_HANDLE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(FindFirstFileW(path(L"missing\\*").c_str(), &data), INVALID_FIND_HANDLE);
    EXPECT_EQ(GetLastError(), ERROR_PATH_NOT_FOUND);

    std::filesystem::create_symlink("folder", m_local / "another");
    EXPECT_TRUE(RemoveDirectoryW(path(L"another\\").c_str()));
    EXPECT_FALSE(std::filesystem::is_symlink(m_local / "another"));
    EXPECT_TRUE(DeleteFileW(path(L"link").c_str()));
    EXPECT_TRUE(std::filesystem::exists(m_local / "folder/inner"));
}

TEST_F(Files, PatternsMatchWholeNames)
{
    for (const char* name : {"a.xml", "ab.xml", "a.xml.bak", "b.txt"})
        Write(name, "");
    const std::map<const wchar_t*, int> counts = {
        {L"*.xml", 2}, {L"a*", 3}, {L"?.x*", 2}, {L"*a*.*b*", 1}, {L"a.xml", 1}};
    for (const auto& [pattern, expected] : counts) {
        WIN32_FIND_DATAW data;
        FindHandle* const find = FindFirstFileW((m_folder + pattern).c_str(), &data);
        ASSERT_NE(find, INVALID_FIND_HANDLE) << LocalPath(pattern);
        int count = 1;
        while (FindNextFileW(find, &data))
            ++count;
        FindClose(find);
        EXPECT_EQ(count, expected) << LocalPath(pattern);
    }
}

TEST_F(Files, ReplaceAndMoveKeepOneWholeFile)
{
    Write("progress", "old");
    Write("progress.bak", "new");
    const std::wstring file = m_folder + L"progress";
    EXPECT_TRUE(ReplaceFileW(file.c_str(), (file + L".bak").c_str(), (file + L".old").c_str()));
    EXPECT_EQ(Read("progress"), "new");
    EXPECT_EQ(Read("progress.old"), "old");
    EXPECT_EQ(Read("progress.bak"), "missing");
    EXPECT_FALSE(MoveFileW((file + L".old").c_str(), file.c_str()));
    EXPECT_EQ(Read("progress"), "new");
    EXPECT_TRUE(MoveFileW((file + L".old").c_str(), (file + L".moved").c_str()));
    EXPECT_EQ(Read("progress.moved"), "old");
}

TEST_F(Files, SettingTheSizeReservesTheSpace)
{
    const HANDLE file = Open(L"image", GENERIC_READ | GENERIC_WRITE, OPEN_ALWAYS);
    ASSERT_NE(file, INVALID_HANDLE_VALUE);
    EXPECT_TRUE(WriteFile(file, "data", 4, nullptr));
    constexpr int64_t size = 8 << 20;
    EXPECT_TRUE(SetFilePointerEx(file, size, nullptr, FILE_BEGIN));
    EXPECT_TRUE(SetEndOfFile(file));
    uint64_t actual = 0;
    EXPECT_TRUE(GetFileSizeEx(file, &actual));
    EXPECT_EQ(actual, uint64_t(size));

    // More than the disk has free: fails immediately and leaves the file unchanged.
    const auto available = int64_t(std::filesystem::space(m_local).available);
    EXPECT_TRUE(SetFilePointerEx(file, available + (int64_t(64) << 30), nullptr, FILE_BEGIN));
    const DWORD error = ErrorOf(SetEndOfFile(file));
    EXPECT_TRUE(error == ERROR_DISK_FULL || error == ERROR_FILE_TOO_LARGE) << error;
    EXPECT_TRUE(GetFileSizeEx(file, &actual));
    EXPECT_EQ(actual, uint64_t(size));

    int64_t position = 0;
    EXPECT_TRUE(SetFilePointerEx(file, 2, &position, FILE_BEGIN));
    EXPECT_TRUE(SetEndOfFile(file));
    char buffer[8] = {};
    DWORD read = 0;
    EXPECT_TRUE(SetFilePointerEx(file, 0, nullptr, FILE_BEGIN));
    EXPECT_TRUE(ReadFile(file, buffer, sizeof(buffer), &read));
    EXPECT_EQ(std::string_view(buffer, read), "da");
    EXPECT_TRUE(CloseHandle(file));
}

TEST_F(Files, FileThatWasMadeAgainIsAnother)
{
    const auto identity = [this](DWORD disposition) {
        const HANDLE file = Open(L"log", FILE_APPEND_DATA, disposition);
        BY_HANDLE_FILE_INFORMATION information{};
        EXPECT_TRUE(GetFileInformationByHandle(file, &information));
        CloseHandle(file);
        return std::tuple(information.dwVolumeSerialNumber, information.nFileIndexHigh, information.nFileIndexLow);
    };
    const auto first = identity(CREATE_NEW);
    EXPECT_EQ(identity(OPEN_ALWAYS), first);
    EXPECT_TRUE(DeleteFileW((m_folder + L"log").c_str()));
    usleep(20'000); // file system timestamps are coarse
    EXPECT_NE(identity(OPEN_ALWAYS), first);
}

TEST_F(Files, AnOpenFolderIsReachedWhateverTakesItsPlace)
{
    std::filesystem::create_directory(m_local / "work");
    const std::unique_ptr<HandleObject> folder(OpenFolder((m_folder + L"work").c_str()));
    const std::wstring path = PathThroughFolder(folder.get()) + L"file";

    std::filesystem::rename(m_local / "work", m_local / "moved");
    std::filesystem::create_directory_symlink(m_local, m_local / "work");
    std::ofstream(LocalPath(path)) << "text";
    EXPECT_EQ(Read("moved/file"), "text");
    EXPECT_EQ(DisplayPath(path), DisplayPath(m_folder) + L"moved/file");

    EXPECT_EQ(OpenFolder((m_folder + L"work").c_str()), INVALID_HANDLE_VALUE) << "a link";
    EXPECT_EQ(OpenFolder((m_folder + L"missing").c_str()), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST(Paths, JoinAndFoldAsText)
{
    const struct {
        const wchar_t* folder;
        const wchar_t* name;
        const wchar_t* combined;
    } cases[] = {
        {L"\\home\\me", L"a.txt", L"\\home\\me\\a.txt"},
        {L"\\home\\me\\", L"b\\..\\.\\a.txt", L"\\home\\me\\a.txt"},
        {L"/home/me", L"/tmp/x", L"\\tmp\\x"},
        {L"\\home", L"..\\..\\..\\etc", L"\\etc"},
        {L"", L"a", L"a"},
        {L"a", L"", L"a"},
        {L"a", L"..\\..\\b", L"..\\b"},
        {L"a", L"..", L"."},
        {L"\\", L"a\\", L"\\a\\"},
        {L"\\\\server\\share", L"x", L"\\\\server\\share\\x"},
    };
    for (const auto& [folder, name, expected] : cases) {
        std::wstring combined;
        EXPECT_TRUE(CombinePath(folder, name, combined));
        EXPECT_EQ(combined, expected);
    }
    std::wstring combined;
    EXPECT_FALSE(CombinePath(L"", L"", combined));
    EXPECT_EQ(GetFullPath(L"x\\..\\y"), GetCurrentFolder() + L"\\y");
    EXPECT_EQ(DisplayPath(L"\\home\\me"), L"/home/me");
    EXPECT_EQ(DisplayPath(PathFromDisplay(L"/home/me/a\\b")), L"/home/me/a\\b");
    EXPECT_EQ(LocalPath(PathFromDisplay(WideFromBytes("/a\\b/\xFC"))), "/a\\b/\xFC");
}

TEST(TempFolder, SharedPlacesOnlyHoldAPrivateFolder)
{
    const auto original = GetEnvironmentValue(L"TMPDIR");
    std::string shared = LocalPath(GetTempFolder()) + "shared-XXXXXX";
    ASSERT_NE(mkdtemp(shared.data()), nullptr);
    EXPECT_TRUE(SetEnvironmentVariableW(L"TMPDIR", PathFromLocal(shared).c_str()));
    EXPECT_EQ(LocalPath(GetTempFolder()), shared + "/");

    chmod(shared.c_str(), 01777);
    // Another user has already taken the name with a link to their own folder.
    const std::string taken = shared + "/velnora-" + std::to_string(geteuid());
    ASSERT_EQ(symlink("/", taken.c_str()), 0);
    const std::string folder = LocalPath(GetTempFolder());
    EXPECT_EQ(folder, taken + "-1/");
    struct stat status {};
    EXPECT_EQ(stat(folder.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0700u);
    EXPECT_EQ(LocalPath(ExpandEnvironmentStrings(L"%TEMP%\\a")), folder + "a");

    SetEnvironmentVariableW(L"TMPDIR", original ? original->c_str() : nullptr);
    std::filesystem::remove_all(shared);
}

} // namespace
