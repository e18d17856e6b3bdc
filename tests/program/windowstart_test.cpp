// What the program says when it cannot open its window.

#include "tests/program/programfixture.h"

#include <gmock/gmock.h>

#include <fstream>

namespace {

using testing::HasSubstr;

class WindowStart : public ProgramTest {
protected:
    // The variable that chooses a screen for tests would count as a display.
    WindowStart()
    {
        unsetenv("QT_QPA_PLATFORM");
        m_environment.emplace_back("DISPLAY=");
    }

    std::string Failure(const std::filesystem::path& program, const std::vector<std::string>& arguments = {"program"})
    {
        const ProgramResult result = ProgramRun(arguments, m_environment, m_root, program).Wait();
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_THAT(result.errors, testing::MatchesRegex("ERROR [^\n]* -g [^\n]*\n"));
        return result.errors;
    }
};

TEST_F(WindowStart, NeedsADisplay)
{
    EXPECT_THAT(Failure(DOWNLOAD_MANAGER), HasSubstr("no screen"));
}

TEST_F(WindowStart, NeedsQtButTheConsoleDoesNot)
{
    std::ofstream(m_root / "libQt6Core.so.6") << "no library";
    m_environment.push_back("LD_LIBRARY_PATH=" + m_root.string());
    EXPECT_THAT(Failure(DOWNLOAD_MANAGER), HasSubstr("libQt6Core.so.6"));

    Offer({SamplePackage()});
    EXPECT_EQ(Download().exitCode, 0);
    ExpectImage(m_packages.front());
}

TEST_F(WindowStart, ReadsTheConfigurationBesideTheProgram)
{
    const std::filesystem::path program = m_root / "copy";
    std::filesystem::copy_file(DOWNLOAD_MANAGER, program);
    const auto failureWith = [&](const char* configuration) {
        std::ofstream(m_root / "copy.hvconf") << configuration;
        return Failure(program);
    };
    EXPECT_THAT(failureWith("<nr><n"), HasSubstr("copy.hvconf"));
    EXPECT_THAT(failureWith("<nr/>"), HasSubstr("lacks the signal components"));
    // A usable one lets the start go on to the window.
    EXPECT_THAT(failureWith(R"(<nr><n n="Include" t="ExternalSource"><a n="File" v="ZRI.HVINC"/></n></nr>)"),
                HasSubstr("no screen"));
}

TEST_F(WindowStart, ReportsALayoutArgumentThatDoesNotLoad)
{
    m_environment.emplace_back("QT_QPA_PLATFORM=offscreen");
    std::ofstream(m_root / "broken.xml") << "<nr><n";
    Failure(DOWNLOAD_MANAGER, {"program", "-p", m_root / "broken.xml"});
}

} // namespace
