#include "common/subsystemhelpers/ui/executionhelper.h"

#include "common/helpers/registrykey.h"
#include "platform/commandline.h"
#include "platform/files.h"
#include "tests/support/argumentrecorder.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

constexpr const wchar_t* Choice =
    L"Software\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations\\https\\UserChoice";

void SetText(HKEY root, const std::wstring& path, const wchar_t* name, const std::wstring& text)
{
    HKEY key = nullptr;
    HRX hr = RegCreateKeyExW(root, path.c_str(), KEY_WRITE, &key);
    hr = RegSetValueExW(key, name, REG_SZ, text.c_str(), DWORD((text.size() + 1) * sizeof(wchar_t)));
    RegCloseKey(key);
}

HRESULT OpenKey(const wchar_t* path)
{
    try {
        RegistryKey::Open(path, KEY_READ);
        return S_OK;
    } catch (const HRX& error) {
        return error.GetCode();
    }
}

TEST(RegistryKey, IsNamedByItsFullPath)
{
    SetText(HKEY_CURRENT_USER, L"Software\\Test", L"", L"default");
    SetText(HKEY_CURRENT_USER, L"Software\\Test", L"Long", std::wstring(1000, L'x'));
    SetText(HKEY_CURRENT_USER, L"Software\\Test", L"Empty", L"");
    EXPECT_EQ(ReadRegistryString(L"HKCU\\Software\\Test", L""), L"default");
    EXPECT_EQ(ReadRegistryString(L"HKEY_CURRENT_USER\\Software\\Test", L"Long"), std::wstring(1000, L'x'));
    EXPECT_EQ(ReadRegistryString(L"HKCU\\Software\\Test", L"Empty"), L"");
    EXPECT_THROW(ReadRegistryString(L"HKCU\\Software\\Test", L"Missing"), HRX);

    const HRESULT invalid = HRESULT_FROM_WIN32(ERROR_INVALID_DATA);
    EXPECT_EQ(OpenKey(L"HKCU"), invalid);
    EXPECT_EQ(OpenKey(L"hkcu\\Software"), invalid);
    EXPECT_EQ(OpenKey(L"HKCU\\Software\\Missing"), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
}

TEST(ExecutionHelper, SplitsCommandLines)
{
    using Parts = std::pair<std::wstring, std::wstring>;
    const std::pair<const wchar_t*, Parts> cases[] = {
        {L"", {L"", L""}},
        {L"browser", {L"browser", L""}},
        {L"browser  -new %1\t", {L"browser", L"-new %1"}},
        {L"\"\\my folder\\browser\" \"%1\"", {L"\"\\my folder\\browser\"", L"\"%1\""}},
    };
    for (const auto& [commandLine, parts] : cases)
        EXPECT_EQ(ExecutionHelper::SplitCommandLine(commandLine), parts) << testing::PrintToString(commandLine);
}

// Opens a URL in a fake browser that records its arguments.
std::string ArgumentsFor(const wchar_t* url, const wchar_t* parameters)
{
    const std::string folder = std::filesystem::temp_directory_path() / "my browser";
    const std::string browser = folder + "/browser";
    std::filesystem::create_directories(folder);
    MakeArgumentRecorder(browser);
    SetText(HKEY_CURRENT_USER, Choice, L"ProgId", L"TestBrowser");
    SetText(HKEY_CLASSES_ROOT, L"TestBrowser\\shell\\open\\command", L"",
            L"\"" + PathFromLocal(browser) + L"\"" + parameters);
    ExecutionHelper::OpenUrl(url);
    return TakeRecordedArguments(browser);
}

TEST(Browser, GetsTheAddressAsItsArguments)
{
    EXPECT_EQ(ArgumentsFor(L"https://host/a?b=c&d#e", L" -new \"%1\" %1"),
              "[-new][https://host/a?b=c&d#e][https://host/a?b=c&d#e]");
    EXPECT_EQ(ArgumentsFor(L"HTTPS://host/", L""), "[HTTPS://host/]");
}

TEST(Browser, GetsNothingElseFromTheAddress)
{
    EXPECT_EQ(ArgumentsFor(L"https://host/\" --run \"x\\", L" \"%1\""), "[https://host/%22%20--run%20%22x%5C]");
    EXPECT_THROW(ArgumentsFor(L"--run=x", L""), HRX);
}

TEST(ExecutionHelper, ReportsAMissingBrowser)
{
    SetText(HKEY_CURRENT_USER, Choice, L"ProgId", L"RemovedBrowser");
    SetText(HKEY_CLASSES_ROOT, L"RemovedBrowser\\shell\\open\\command", L"", L"\\removed\\browser %1");
    try {
        ExecutionHelper::OpenUrl(L"https://host/");
        ADD_FAILURE();
    } catch (const HRX& error) {
        EXPECT_EQ(error.GetCode(), HRESULT_FROM_WIN32(ERROR_NO_ASSOCIATION));
    }
}

TEST(ExecutionHelper, FallsBackToTheInstalledBrowser)
{
    // No browser is set for http URLs, so the desktop's opener is used, quoted as a whole.
    const std::wstring command = ExecutionHelper::GetDefaultBrowserCommand(L"http://host/");
    EXPECT_TRUE(command.size() > 2 && command.starts_with(L'"') && command.ends_with(L'"'));

    SetText(HKEY_CURRENT_USER, Choice, L"ProgId", L"");
    EXPECT_EQ(ExecutionHelper::GetDefaultBrowserCommand(L"https://host/"), L"");
}

TEST(ShellExec, StartsTheProgramInTheFolderOfTheFile)
{
    const std::filesystem::path folder = std::filesystem::canonical(std::filesystem::temp_directory_path());
    const std::string recorder = folder / "recorder";
    MakeArgumentRecorder(recorder);
    std::ofstream(folder / "xdg-open") << "#!/bin/sh\nexec '" << recorder << "' \"$(pwd -P)\"\n";
    std::filesystem::permissions(folder / "xdg-open", std::filesystem::perms::owner_all);
    const std::string searchPath = getenv("PATH");
    setenv("PATH", (folder.string() + ":" + searchPath).c_str(), 1);

    ExecutionHelper::ShellExec(PathFromLocal(recorder), L"open");
    EXPECT_EQ(TakeRecordedArguments(recorder), "[" + folder.string() + "]");
    setenv("PATH", searchPath.c_str(), 1);
}

} // namespace
