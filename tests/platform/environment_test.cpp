#include "platform/environment.h"

#include "platform/files.h"
#include "platform/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

namespace {

TEST(Environment, NamesMatchWithoutCaseAndEmptyIsNotMissing)
{
    EXPECT_EQ(GetEnvironmentValue(L"GS_Test"), std::nullopt);
    EXPECT_TRUE(SetEnvironmentVariableW(L"GS_TEST", L""));
    EXPECT_EQ(GetEnvironmentValue(L"gs_test"), L"");
    EXPECT_TRUE(SetEnvironmentVariableW(L"GS_Test", L"Gr\u00FC\u00DFe"));
    EXPECT_EQ(GetEnvironmentValue(L"GS_TEST"), L"Gr\u00FC\u00DFe");
    EXPECT_THAT(EnvironmentBlock(), testing::Contains("GS_Test=Gr\xC3\xBC\xC3\x9F"
                                                      "e"));

    EXPECT_EQ(ExpandEnvironmentStrings(L"100% of %gs_test%, %GS_None%%GS_TEST%%"),
              L"100% of Gr\u00FC\u00DFe, %GS_None%Gr\u00FC\u00DFe%");
    EXPECT_TRUE(SetEnvironmentVariableW(L"gs_test", nullptr));
    EXPECT_EQ(GetEnvironmentValue(L"GS_Test"), std::nullopt);
    EXPECT_FALSE(SetEnvironmentVariableW(L"a=b", L"c"));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
}

TEST(IniFile, ValuesAreFoundAndTrimmed)
{
    const std::string text = "key=outside\r\n"
                             "[General]\r\n"
                             "; Quoted=comment\n"
                             " Quoted = \"  two words \" \r\n"
                             "Single='x\"'\n"
                             "HalfQuoted=\"x\n"
                             "Empty=\n"
                             "Equals=a=b;c\n"
                             "damaged line\n"
                             "[ Other\n"
                             "Key=Gr\xC3\xBC\xC3\x9F"
                             "e\n"
                             "[Last]\n"
                             "Key=end";
    const struct {
        const wchar_t* section;
        const wchar_t* key;
        std::optional<std::wstring> value;
    } cases[] = {
        {L"GENERAL", L"quoted", L"  two words "}, {L"General", L"Single", L"x\""},
        {L"General", L"HalfQuoted", L"\"x"},      {L"General", L"Empty", L""},
        {L"General", L"Equals", L"a=b;c"},        {L"General", L"Key", std::nullopt},
        {L"Other", L"Key", L"Gr\u00FC\u00DFe"},   {L"Last", L"Key", L"end"},
        {L"Missing", L"Key", std::nullopt},
    };
    const std::u16string units = Utf16FromWide(L"\xFEFF" + WideFromUtf8(text));
    const std::string wide(reinterpret_cast<const char*>(units.data()), units.size() * 2);
    const std::wstring path = GetTempFolder() + L"settings.ini";
    for (const std::string& content : {text, "\xEF\xBB\xBF" + text, wide}) {
        std::ofstream(LocalPath(path)) << content;
        for (const auto& [section, key, value] : cases)
            EXPECT_EQ(ReadIniValue(path, section, key), value) << Utf8FromWide(key);
    }
    EXPECT_TRUE(DeleteFileW(path.c_str()));
    EXPECT_EQ(ReadIniValue(path, L"General", L"Empty"), std::nullopt);
}

} // namespace
