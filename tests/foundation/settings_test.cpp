#include "common/errorhandling/datadirectoryresolver.h"
#include "common/errorhandling/settingsproviders.h"
#include "common/errorhandling/settingssection.h"
#include "common/helpers/modulepaths.h"
#include "platform/environment.h"
#include "platform/files.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

namespace {

// An INI file named by the environment, and variables that are removed after the test.
class SettingsTest : public testing::Test {
protected:
    ~SettingsTest() override
    {
        for (const std::wstring& name : m_variables)
            SetEnvironmentVariableW(name.c_str(), nullptr);
        std::filesystem::remove(m_file);
    }

    void WriteIni(const std::string& text)
    {
        std::ofstream(m_file) << text;
        SetVariable(L"GLOBAL_SETTINGS_INI", PathFromLocal(m_file.string()));
    }

    void SetVariable(const std::wstring& name, const std::wstring& value)
    {
        ASSERT_TRUE(SetEnvironmentVariableW(name.c_str(), value.c_str()));
        m_variables.push_back(name);
    }

private:
    const std::filesystem::path m_file = std::filesystem::temp_directory_path() / "settings.ini";
    std::vector<std::wstring> m_variables;
};

TEST_F(SettingsTest, TheEnvironmentComesBeforeTheFile)
{
    const std::string longText(300, 'x');
    WriteIni("[General]\nFoo=file\nEmpty=\nNumber=16\nLong=" + longText +
             "\n[WebConfig]\nThreadCount = 0x10\nBad=12abc\n");
    EXPECT_EQ(GetGlobalSetting(L"General", L"Foo", L"default"), L"file");
    EXPECT_EQ(GetGlobalSetting(nullptr, L"foo"), L"file");
    EXPECT_EQ(GetGlobalSetting(L"General", L"Long").size(), 300u);
    EXPECT_EQ(GetGlobalSetting(L"General", L"Empty", L"default"), L"default");
    EXPECT_EQ(GetGlobalSettingNumber(L"WebConfig", L"ThreadCount", 3), 16u);
    EXPECT_EQ(GetGlobalSettingNumber(L"WebConfig", L"Bad", 3), 3u);

    SetVariable(L"GS_GENERAL_Foo", L" variable\t");
    SetVariable(L"GS_General_Number", L"");
    EXPECT_EQ(GetGlobalSetting(nullptr, L"Foo"), L"variable");
    EXPECT_EQ(GetGlobalSetting(L"General", L"Number", L"default"), L"") << "set, though empty";
    EXPECT_EQ(GetGlobalSettingNumber(L"General", L"Number", 3), 16u) << "no number: the file is asked";

    std::wstring value = L"untouched";
    EXPECT_EQ(QueryGlobalSetting(L"General", L"Missing", value), HRESULT_FROM_WIN32(ERROR_NOT_FOUND));
    EXPECT_EQ(value, L"untouched");
}

TEST_F(SettingsTest, NumbersAreReadWhole)
{
    const struct {
        const wchar_t* text;
        HRESULT result;
        uint32_t number;
    } cases[] = {{L"0x10", S_OK, 16}, {L"010", S_OK, 8},           {L"-1", S_OK, 0xFFFFFFFF},
                 {L"0", S_OK, 0},     {L"12abc", E_INVALIDARG, 7}, {L"ten", E_INVALIDARG, 7}};
    EnvironmentSettingsProvider provider;
    for (const auto& [text, result, number] : cases) {
        SetVariable(L"GS_Section_Key", text);
        uint32_t value = 7;
        EXPECT_EQ(provider.GetNumber(L"Section", L"Key", value), result);
        EXPECT_EQ(value, number);
    }
}

TEST_F(SettingsTest, AProviderCanEndTheSearch)
{
    struct Refusing : ISettingsProvider {
        HRESULT GetString(const wchar_t*, const wchar_t*, std::wstring&) override { return E_ABORT; }
    };
    SetVariable(L"GS_General_Foo", L"variable");
    const auto provider = std::make_shared<Refusing>();
    std::wstring value;
    GetGlobalSettings().RegisterProvider(provider);
    EXPECT_EQ(QueryGlobalSetting(L"General", L"Foo", value), E_ABORT);
    GetGlobalSettings().UnregisterProvider(provider);
    EXPECT_EQ(QueryGlobalSetting(L"General", L"Foo", value), S_OK);
}

TEST_F(SettingsTest, ASectionRemembersUntilItIsCleared)
{
    SettingsSection section(L"Test");
    std::wstring value;
    uint32_t number = 0;
    EXPECT_FALSE(section.GetValue(L"Key", value));
    SetVariable(L"GS_Test_Key", L"5");
    EXPECT_FALSE(section.GetValue(L"Key", value)) << "known to be missing";
    EXPECT_TRUE(section.GetValue(L"Key", value, false));
    section.ClearCache(true);
    EXPECT_FALSE(section.GetNumber(L"Key", number)) << "never expires by time";
    section.ClearCache();
    EXPECT_EQ(section.GetNumberOr(L"Key", 1), 5u);
    SetVariable(L"GS_Test_Key", L"6");
    EXPECT_EQ(section.GetNumberOr(L"Key", 1), 5u);
    EXPECT_EQ(section.GetValueOr(L"Key", L""), L"6") << "texts and numbers are kept apart";
}

TEST_F(SettingsTest, FoldersAreResolvedUnderTheDataDirectory)
{
    EXPECT_EQ(DataDirectoryResolver().Resolve(L"Logs"), GetModuleFolder() + L"Logs");

    HKEY key = nullptr;
    const auto success = StatusFromCode(ERROR_SUCCESS);
    ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, L"Software\\ResolverTest", KEY_WRITE, &key), success);
    const auto setValue = [&](const wchar_t* name, const std::wstring& text) {
        const DWORD size = DWORD((text.size() + 1) * sizeof(wchar_t));
        ASSERT_EQ(RegSetValueExW(key, name, REG_EXPAND_SZ, text.c_str(), size), success);
    };
    setValue(L"Logs", L"\\var\\%RESOLVER_TEST%");
    setValue(L"Logs\\Old", L"\\old");
    RegCloseKey(key);
    SetVariable(L"RESOLVER_TEST", L"log");
    SetVariable(L"GS_General_DataDirectoryPath", L"\\data");
    SetVariable(L"GS_General_DataDirectoryPathOverrideRegKey", L"HKCU\\Software\\ResolverTest");

    const DataDirectoryResolver resolver;
    EXPECT_EQ(resolver.Resolve(L"logs/Sub\\More"), L"\\var\\log\\Sub\\More");
    EXPECT_EQ(resolver.Resolve(L"Logs\\old\\x"), L"\\old\\x") << "the longest beginning wins";
    EXPECT_EQ(resolver.Resolve(L"Other"), L"\\data\\Other");
    EXPECT_EQ(resolver.Resolve(L"\\Logs"), L"\\Logs");

    // The key's default value is the data directory itself.
    ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, L"Software\\ResolverTest", KEY_WRITE, &key), success);
    setValue(L"", L"\\moved");
    EXPECT_EQ(DataDirectoryResolver().Resolve(L"Other"), L"\\moved\\Other");
    EXPECT_EQ(RegDeleteValueW(key, L""), success);
    RegCloseKey(key);
}

TEST(RegistryRoot, IsNamedExactly)
{
    const struct {
        std::wstring path;
        HKEY root;
        const wchar_t* rest;
    } cases[] = {{L"HKCU\\Software\\X", HKEY_CURRENT_USER, L"Software\\X"},
                 {L"HKEY_LOCAL_MACHINE/Software", HKEY_LOCAL_MACHINE, L"Software"},
                 {L"hkcu\\Software", HKEY_LOCAL_MACHINE, L"hkcu\\Software"},
                 {L"HKEY_CURRENT_USER", HKEY_CURRENT_USER, L""}};
    for (auto [path, root, rest] : cases) {
        EXPECT_EQ(ParseRegistryRoot(path), root);
        EXPECT_EQ(path, rest);
    }
}

} // namespace
