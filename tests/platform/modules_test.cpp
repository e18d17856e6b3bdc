#include "platform/modules.h"

#include "platform/commandline.h"
#include "platform/files.h"
#include "platform/text.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

extern "C" __attribute__((visibility("default"))) int ProgramExport()
{
    return 7;
}

namespace {

const std::wstring libraryPath = PathFromLocal(RESOURCE_LIBRARY);

std::string_view TextOf(std::span<const std::byte> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

TEST(Modules, ProgramIsFoundByAnyOfItsAddressesAndByItsPath)
{
    const HMODULE program = GetProgramModule();
    EXPECT_EQ(GetModuleFromAddress(reinterpret_cast<const void*>(&ProgramExport)), program);
    EXPECT_EQ(GetModuleFromAddress(reinterpret_cast<const void*>(&GetProgramModule)), program);
    EXPECT_NE(GetModuleFromAddress(reinterpret_cast<const void*>(&getenv)), program);
    EXPECT_EQ(LocalPath(GetModuleFileName(nullptr)), std::filesystem::read_symlink("/proc/self/exe"));
    EXPECT_EQ(LoadLibraryExW(GetModuleFileName(nullptr).c_str(), LOAD_LIBRARY_AS_DATAFILE), program);
    EXPECT_TRUE(FreeLibrary(program));
}

TEST(Modules, OnlyOwnExportsAreFound)
{
    EXPECT_EQ(GetProcAddress(nullptr, "ProgramExport"), reinterpret_cast<void*>(&ProgramExport));
    EXPECT_EQ(GetProcAddress(nullptr, "SSL_no_such_symbol"), nullptr);
    EXPECT_EQ(GetProcAddress(nullptr, "getenv"), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);
}

TEST(Modules, DataFileGivesItsResourcesWithoutRunning)
{
    unsetenv("RESOURCE_LIBRARY_RAN");
    const HMODULE library = LoadLibraryExW(libraryPath.c_str(), LOAD_LIBRARY_AS_DATAFILE);
    ASSERT_NE(library, nullptr);
    EXPECT_EQ(TextOf(FindResourceData(library, L"xml", L"SMALL.XML")), "<nr/>");
    const auto empty = FindResourceData(library, L"XML", L"empty.xml");
    EXPECT_NE(empty.data(), nullptr);
    EXPECT_EQ(empty.size(), 0u);
    EXPECT_EQ(LoadStringW(library, 7), L"Library text\r\nwith two lines and a \\");
    EXPECT_EQ(LoadStringW(library, 8), L"");
    EXPECT_EQ(LoadStringW(library, 0x80040201), L"Gr\u00FC\u00DFe");
    EXPECT_EQ(FindTableText(library, L"MESSAGETABLE", 0x80040201), L"Library message");

    EXPECT_EQ(FindResourceData(library, L"XML", L"missing.xml").data(), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_NAME_NOT_FOUND);
    EXPECT_EQ(FindResourceData(library, L"PNG", L"small.xml").data(), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_RESOURCE_TYPE_NOT_FOUND);
    EXPECT_EQ(getenv("RESOURCE_LIBRARY_RAN"), nullptr);
    EXPECT_TRUE(FreeLibrary(library));
}

TEST(Modules, LibraryIsLoadedAndFreed)
{
    const HMODULE library = LoadLibraryExW(libraryPath.c_str(), 0);
    ASSERT_NE(library, nullptr);
    EXPECT_EQ(GetModuleFileName(library), libraryPath);
    using Function = int (*)();
    const auto function = reinterpret_cast<Function>(GetProcAddress(library, "LibraryExport"));
    ASSERT_NE(function, nullptr);
    EXPECT_EQ(function(), 42);
    EXPECT_EQ(GetModuleFromAddress(reinterpret_cast<const void*>(function)), library);
    EXPECT_EQ(GetProcAddress(library, "ProgramExport"), nullptr);

    EXPECT_TRUE(FreeLibrary(library));
    EXPECT_EQ(GetProcAddress(library, "LibraryExport"), nullptr);
}

TEST(Modules, PinnedLibraryStays)
{
    const std::wstring copy = GetTempFolder() + L"pinned.so";
    std::filesystem::copy_file(RESOURCE_LIBRARY, LocalPath(copy), std::filesystem::copy_options::skip_existing);
    const HMODULE library = LoadLibraryExW(copy.c_str(), 0);
    ASSERT_NE(library, nullptr);
    EXPECT_TRUE(PinModule(GetProcAddress(library, "LibraryExport")));
    EXPECT_TRUE(FreeLibrary(library));
    EXPECT_NE(GetProcAddress(library, "LibraryExport"), nullptr);
}

TEST(Modules, LibrariesThatCannotBeLoadedReportTheReason)
{
    const std::wstring noLibrary = GetTempFolder() + L"nolibrary.so";
    CloseHandle(CreateFileW(noLibrary.c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS, 0));
    const struct {
        std::wstring path;
        DWORD error;
    } cases[] = {{L"", ERROR_MOD_NOT_FOUND},
                 {L"Missing.dll", ERROR_MOD_NOT_FOUND},
                 {L"\\missing\\library.so", ERROR_MOD_NOT_FOUND},
                 {noLibrary, ERROR_BAD_EXE_FORMAT}};
    for (const auto& [path, error] : cases) {
        EXPECT_EQ(LoadLibraryExW(path.c_str(), 0), nullptr);
        EXPECT_EQ(GetLastError(), error) << LocalPath(path);
    }
    EXPECT_NE(LoadLibraryExW(L"msftedit.dll", 0), nullptr);
}

TEST(Modules, ProgramCarriesItsTablesAndConfiguration)
{
    EXPECT_EQ(LoadStringW(nullptr, 128), L"DownloadManager");
    EXPECT_TRUE(LoadStringW(nullptr, 150).ends_with(L"/"));
    EXPECT_EQ(FindTableText(nullptr, L"MESSAGETABLE", 0x80047F03),
              L"A request failed to be processed because the process was in a shutdown phase");
    EXPECT_TRUE(TextOf(FindResourceData(nullptr, L"HVCONF", L"ZRI.hvinc")).starts_with("<nr>"));
    EXPECT_TRUE(TextOf(FindResourceData(nullptr, L"HVCONF", L"SIGNALSLOTS.HVINC")).starts_with("<nr>"));
}

TEST(CommandLine, SplitGivesBackWhatWasJoined)
{
    const std::vector<std::string> arguments = {"/opt/My Tools/Program",
                                                "",
                                                "plain",
                                                "two words",
                                                "\"quoted\"",
                                                "back\\slash\\",
                                                "ends in one \\",
                                                "\\\"",
                                                "a\\\\\"b",
                                                "tab\there",
                                                "/p:\"x y\"",
                                                "Gr\u00FC\u00DFe",
                                                "another encoding: gr\xFC\xDF",
                                                "\"",
                                                "new\nline"};
    std::vector<char*> argv;
    for (const std::string& argument : arguments)
        argv.push_back(const_cast<char*>(argument.c_str()));
    SetCommandLine(int(argv.size()), argv.data());
    std::vector<std::string> split;
    for (const std::wstring& argument : SplitCommandLine(GetCommandLineText()))
        split.push_back(BytesFromWide(argument));
    EXPECT_EQ(split, arguments);
}

TEST(CommandLine, HandWrittenLinesAreSplitAsUsersExpect)
{
    using Arguments = std::vector<std::wstring>;
    EXPECT_EQ(SplitCommandLine(L"  /select, \"C:\\My Files\\x.iso\" "),
              (Arguments{L"/select,", L"C:\\My Files\\x.iso"}));
    EXPECT_EQ(SplitCommandLine(L"a\"b c\"d \"open end"), (Arguments{L"ab cd", L"open end"}));
    EXPECT_EQ(SplitCommandLine(L""), Arguments());
}

} // namespace
