#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/messagemodules.h"
#include "common/helpers/modulepaths.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "tests/foundation/loglines.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <stdexcept>

namespace {

constexpr HRESULT invalidItemPath = MakeResult(0x80040201);

// As the program does at its start; the modules are loaded only once.
const BOOL messageFileNamed = SetEnvironmentVariableW(L"GS_ErrorHandling_MessageFile", GetModulePath().c_str());

TEST(ErrorText, IsReadBackAsItWasWritten)
{
    const struct {
        const wchar_t* text;
        uint32_t code;
        const wchar_t* description;
        const wchar_t* callSites;
    } cases[] = {
        {L"0x80040201 Invalid item path [0x12,0x34;0x56]", 0x80040201, L"Invalid item path", L"0x12,0x34;0x56"},
        {L"0x80004005", 0x80004005, L"", L""},
        {L"0x80004005  [0x12]", 0x80004005, L"", L"0x12"},
        {L"0x80004005 No ] here", 0x80004005, L"No ] here", L""},
        {L"0x80070002 Stuff [old]", 0x80070002, L"Stuff [old]", L""},
        {L"0x80070002 Stuff [old] [0x12]", 0x80070002, L"Stuff [old]", L"0x12"},
    };
    for (const auto& [text, code, description, callSites] : cases) {
        ErrorText error;
        ASSERT_TRUE(error.Parse(text));
        EXPECT_EQ(error.code, MakeResult(code));
        EXPECT_EQ(error.description, description);
        EXPECT_EQ(error.callSites, callSites);
        EXPECT_EQ(error.Format(), text);
        EXPECT_EQ(error.Format(ErrorTextDescriptionOnly), description);
        EXPECT_EQ(error.Format(7), L"");
    }
    ErrorText untouched;
    EXPECT_TRUE(untouched.Parse(L"123"));
    EXPECT_FALSE(untouched.Parse(L"Error 5"));
    EXPECT_FALSE(untouched.Parse(L""));
    EXPECT_EQ(untouched.code, MakeResult(123));
}

TEST(ErrorText, DescriptionsComeFromTheProgramAndTheSystem)
{
    EXPECT_EQ(LookupErrorMessage(invalidItemPath), L"Invalid item path");
    EXPECT_EQ(LookupErrorMessage(MakeResult(ERROR_FILE_NOT_FOUND)), L"The file cannot be found");
    EXPECT_EQ(LookupErrorMessage(HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND)), L"The file cannot be found");
    SetLastError(ERROR_BUSY);
    EXPECT_EQ(LookupErrorMessage(MakeResult(0x8004FFFF)), L"<no description>");
    EXPECT_EQ(GetLastError(), ERROR_BUSY) << "a failure is often logged before its caller asks for the error";
}

TEST(ErrorText, CrossesInterfacesWithAllThatIsKnown)
{
    const auto inner = [] { return InterfaceBody([] { ThrowHR(invalidItemPath); }); };
    const auto outer = [&] { return InterfaceBody([&] { HRX hr = inner(); }); };
    const HRES result = outer();
    EXPECT_EQ(result.GetCode(), invalidItemPath);
    const ErrorText text = MakeErrorText(result);
    EXPECT_EQ(text.description, L"Invalid item path");
    EXPECT_EQ(std::count(text.callSites.begin(), text.callSites.end(), L';'), 2) << "three checks saw the error";

    // A leftover error object does not describe a different failure; a foreign error object supplies its description.
    SetErrorInfoFromHResultWithText(E_ABORT, L": by the user");
    EXPECT_EQ(FormatErrorText(E_FAIL, ErrorTextDescriptionOnly), LookupErrorMessage(E_FAIL));
    SetErrorInfoFromHResultWithText(E_ABORT, L": by the user");
    EXPECT_EQ(ReportHRX(S_OK), S_OK);
    EXPECT_EQ(FormatErrorText(E_ABORT, ErrorTextWithoutCallSites),
              L"0x80004004 The operation was stopped: by the user");
    SetErrorInfo(std::make_shared<ErrorInfo>(ErrorInfo{GUID_NULL, L"0x1 Foreign"}));
    EXPECT_EQ(FormatErrorText(E_FAIL, ErrorTextDescriptionOnly), L"0x1 Foreign");
}

TEST(ErrorText, NoExceptionLeavesAnInterface)
{
    EXPECT_EQ(InterfaceBody([] {}), S_OK);
    EXPECT_EQ(InterfaceBody([] { throw std::bad_alloc(); }), E_OUTOFMEMORY);
    EXPECT_EQ(InterfaceBody([] { throw 5; }), E_FAIL);
    EXPECT_EQ(InterfaceBody([] { throw std::runtime_error("Zu groß"); }), E_FAIL);
    EXPECT_EQ(GetErrorInfo()->description, L"0x80004005 Zu groß");
}

// The running program is a file with a message table.
TEST(MessageModules, AFileNameMayHoldSeparators)
{
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "Downloads, old; and | new";
    std::filesystem::create_directory(folder);
    std::filesystem::copy_file("/proc/self/exe", folder / "program");
    const std::wstring program = PathFromLocal((folder / "program").string());

    const LogLines log;
    EXPECT_EQ(MessageModules(program, L"").FindOwnText(DWORD(invalidItemPath)), L"Invalid item path");
    EXPECT_THAT(log.Find(L"Loading"), testing::IsEmpty());
    std::filesystem::remove_all(folder);
}

TEST(MessageModules, TakesFiveFilesAndReportsTheOthers)
{
    const std::wstring path = GetModulePath();
    const std::wstring name = GetModuleName();
    const LogLines log;
    const std::wstring six = name + L"|" + name + L";" + name + L"," + name + L"," + name + L"," + name;
    const MessageModules modules(L"missing.dll,," + six, path);
    EXPECT_EQ(modules.FindOwnText(DWORD(invalidItemPath)), L"Invalid item path");
    EXPECT_EQ(modules.FindFallbackText(DWORD(invalidItemPath)), L"Invalid item path");

    const std::wstring start = L"Loading errormsg module '";
    const std::vector<std::wstring> lines = log.Find(start);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_TRUE(lines[0].starts_with(start + GetModuleFolder() + L"missing.dll' failed: 0x8007007E "));
    EXPECT_EQ(lines[1], start + path + L"' failed: No more slots");
}

} // namespace
