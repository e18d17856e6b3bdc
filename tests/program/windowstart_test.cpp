// What the program says when it cannot open its window.

#include "tests/program/programfixture.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <fstream>
#include <thread>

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

// A start that fails must not be repeated at each login.
TEST_F(WindowStart, AtLoginHappensOnce)
{
    const std::filesystem::path link = m_root / "velnora/runonce/download";
    const std::filesystem::path entry = m_root / "autostart/velnora-download.desktop";
    std::filesystem::create_directories(link.parent_path());
    std::filesystem::create_directories(entry.parent_path());
    std::filesystem::create_symlink(DOWNLOAD_MANAGER, link);
    std::ofstream(entry) << "[Desktop Entry]\n";
    m_environment.push_back("XDG_CONFIG_HOME=" + m_root.string());
    Failure(link, {link});
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::symlink_status(link)));
    EXPECT_FALSE(std::filesystem::exists(entry));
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

TEST_F(WindowStart, SaysWhyItCannotReadItsOwnFile)
{
#ifdef __SANITIZE_ADDRESS__
    GTEST_SKIP() << "the sanitizer needs /proc too";
#endif
    if (system("unshare --mount true") != 0)
        GTEST_SKIP() << "needs the right to hide /proc";
    const std::filesystem::path program = m_root / "copy";
    std::filesystem::copy_file(DOWNLOAD_MANAGER, program);
    std::filesystem::permissions(program, std::filesystem::perms::owner_exec);
    const std::vector<std::string> withoutRights{"env", "setpriv", "--bounding-set=-all", program};
    const char* const hideProc = "while umount --lazy /proc 2>/dev/null; do :; done; exec \"$0\" \"$@\""; // all layers
    const std::vector<std::string> withoutProc{"env", "unshare", "--mount", "sh", "-c", hideProc, DOWNLOAD_MANAGER};
    for (const auto& [command, reason] :
         {std::pair{withoutRights, "Permission denied"}, {withoutProc, "No such file or directory"}}) {
        for (const std::vector<std::string>& options : {std::vector<std::string>{}, {"-g", "{1}"}}) {
            std::vector<std::string> arguments = command;
            arguments.insert(arguments.end(), options.begin(), options.end());
            const ProgramResult result = ProgramRun(arguments, m_environment, m_root, "/usr/bin/env").Wait();
            EXPECT_EQ(result.exitCode, 255);
            EXPECT_THAT(result.errors, testing::MatchesRegex("ERROR [^\n]*: " + std::string(reason) + "\n"));
        }
    }
}

TEST_F(WindowStart, SaysThatADownloadRunsWithoutAWindow)
{
    Offer({SamplePackage()});
    m_site->AddFault("/PackageList.xml", {Fault::Kind::Stall, 0});
    const auto download = Start(m_packages.front().guid, m_target);
    while (download->IsRunning() && m_site->CountRequests("/PackageList.xml") == 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    const ProgramResult wizard = ProgramRun({"program"}, m_environment, m_root).Wait();
    EXPECT_EQ(wizard.exitCode, 0);
    EXPECT_THAT(wizard.output, HasSubstr("already running without a window"));
}

} // namespace
