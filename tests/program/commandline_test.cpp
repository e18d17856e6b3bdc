#include "tools/appliancedownloader/downloaderui/commandline.h"

#include <gtest/gtest.h>

#include <map>

namespace {

constexpr wchar_t Usage[] = L"\nUsage: \nDownloadManager.exe -g PackageGUID -p DownloadPath\n";

CmdLineParser Parse(std::vector<std::wstring> arguments, const wchar_t* usage = Usage)
{
    arguments.insert(arguments.begin(), L"\\opt\\DownloadManager");
    CmdLineParser parser(usage, L'-');
    parser.Parse(arguments);
    return parser;
}

TEST(CommandLine, GivesTheOptionsTheirValues)
{
    const CmdLineParser both = Parse({L"-g", L"{1}", L"-p", L"\\my folder"});
    EXPECT_EQ(both.GetProgramName(), L"DownloadManager");
    EXPECT_EQ(both.GetValue(L"g", L""), L"{1}");
    EXPECT_EQ(both.GetValue(L"p", L""), L"\\my folder");

    const CmdLineParser noValues = Parse({L"-g", L"-p"});
    EXPECT_TRUE(noValues.HasOption(L"g"));
    EXPECT_EQ(noValues.GetValue(L"p", L"default"), L"");

    const CmdLineParser nothing = Parse({});
    EXPECT_FALSE(nothing.HasOption(L"g"));
    EXPECT_EQ(nothing.GetValue(L"g", L"default"), L"default");
}

TEST(CommandLine, RejectsWhatTheUsageDoesNotDeclare)
{
    struct Case {
        std::vector<std::wstring> arguments;
        const wchar_t* usage;
        const wchar_t* message;
        const wchar_t* argument;
    };
    const Case cases[] = {
        {{L"folder"}, Usage, L"option expected instead of", L"folder"},
        {{L"-g", L"a", L"b"}, Usage, L"option expected instead of", L"b"},
        {{L"-g", L"a", L"-g"}, Usage, L"duplicate option", L"g"},
        {{L"-G"}, Usage, L"unknown option", L"G"},
        {{L"--g"}, Usage, L"unknown option", L"-g"},
        {{L"-"}, Usage, L"unknown option", L""},
        {{L"1"}, L"<b> <a> [-v]", L"insufficient number of arguments", L""},
        {{L"1", L"-v"}, L"<b> <a> [-v]", L"unexpected option key", L"-v"},
        {{L"1"}, L"<b [-v]", L"Required arguments declaration error", L""},
    };
    for (const Case& expected : cases) {
        try {
            Parse(expected.arguments, expected.usage);
            ADD_FAILURE() << "accepted";
        } catch (const CmdLineError& error) {
            EXPECT_EQ(error.message, expected.message);
            EXPECT_EQ(error.argument, expected.argument);
        }
    }
}

TEST(CommandLine, FillsRequiredArgumentsInTheOrderOfTheirNames)
{
    const CmdLineParser parser = Parse({L"1", L"2", L"-v"}, L"<b> <a> [-v]");
    EXPECT_EQ(parser.GetRequiredArguments(), (std::map<std::wstring, std::wstring>{{L"a", L"1"}, {L"b", L"2"}}));
    EXPECT_TRUE(parser.HasOption(L"v"));
}

} // namespace
