// The wizard of the real program, worked with a real mouse and keyboard and judged by the screen and the disk.

#include "tests/endtoend/wizarduser.h"
#include "tests/program/programfixture.h"
#include "tests/support/argumentrecorder.h"

#include <gmock/gmock.h>

#include <csignal>
#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

constexpr int ClosedByUser = 1;
constexpr int DisplayLost = 255;
constexpr char FirstFragment[] = "*/fragment-0001";
constexpr char LastFragment[] = "*/fragment-0004";

class OnScreen : public ProgramTest {
protected:
    explicit OnScreen(VirtualScreen::Company company) : m_screen(company)
    {
        Offer({{}});
        m_screen.SetVariable("GS_WebConfig_BaseURL", m_site->GetAddress().c_str());
        m_screen.SetVariable("TMPDIR", (m_root / "temp").c_str());
        m_screen.SetVariable("XDG_CONFIG_HOME", (m_root / "config").c_str());
        m_screen.SetVariable("PATH", QString(m_root.c_str()) + ":" + qEnvironmentVariable("PATH"));
    }

    void Restart()
    {
        m_user->Await(Page::None);
        m_user.emplace(m_screen);
    }
    void StartDownload()
    {
        m_user->OpenSettings();
        m_user->EnterFolder(m_target);
        m_user->Click(Spot::Download);
    }
    // The last fragment stalls until the faults are cleared and the download is started again.
    void DownloadMost()
    {
        m_site->AddFault(LastFragment, {Fault::Kind::Stall, 100});
        StartDownload();
        m_user->AwaitPercent(75);
        m_user->Await("the last request", [&] { return m_site->CountRequests(LastFragment) > 0; });
    }
    void ClickAndAnswer(QPoint button, QPoint answer)
    {
        m_user->Click(button);
        m_user->Await(Page::Question);
        m_user->Click(answer);
    }

    // Closes the window while its download cannot be saved, as on a disk that does not answer. The returned file ends
    // that when it is closed.
    int CloseBesideHangingDisk()
    {
        const int settings = open((m_root / "config/velnora/registry.lock").c_str(), O_RDWR | O_CLOEXEC);
        EXPECT_EQ(flock(settings, LOCK_EX), 0);
        ClickAndAnswer(Spot::Close, Spot::Yes);
        m_user->Await(Page::None);
        return settings;
    }

    bool StartsAtLogin() const
    {
        const fs::path entries = m_root / "config/autostart";
        return fs::exists(entries) && !fs::is_empty(entries);
    }
    void ExpectNothingLeft() const
    {
        EXPECT_TRUE(fs::is_empty(m_target));
        EXPECT_FALSE(StartsAtLogin());
    }
    void Close()
    {
        m_user->Click(Spot::Close);
        EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
    }
    // The first fragment must have been fetched once, whatever came between.
    void ExpectSuccess()
    {
        m_user->Await(Page::Done);
        Close();
        ExpectImage(m_packages.back());
        EXPECT_EQ(m_site->CountRequests(FirstFragment), 1);
        EXPECT_FALSE(StartsAtLogin());
    }

    VirtualScreen m_screen;
    std::optional<WizardUser> m_user;
};

class EndToEnd : public OnScreen {
protected:
    EndToEnd() : OnScreen(VirtualScreen::Company::WindowManager) { m_user.emplace(m_screen); }
};

TEST_F(EndToEnd, DownloadsAndOpensTheFolder)
{
    const std::string fileManager = m_root / "dbus-send";
    MakeArgumentRecorder(fileManager);
    StartDownload();
    m_user->Await(Page::Done);
    m_user->Click(Spot::OpenFolder);
    m_user->Await("the file manager", [&] { return fs::exists(fileManager + ".arguments"); });
    EXPECT_THAT(TakeRecordedArguments(fileManager), testing::HasSubstr("/target/sample.img]"));
    ExpectSuccess();
}

TEST_F(EndToEnd, DownloadsByKeyboardAlone)
{
    Offer({{.guid = "{1}", .folder = "other", .imageName = "other.img", .seed = 2}, {}});
    m_user->Await(Page::SelectMode);
    m_user->Press({"Tab", "Down", "Return"});
    m_user->Await(Page::Settings);
    m_user->Press({"Tab", "Down", "space", "Tab"});
    m_user->Type(m_target);
    m_user->Press({"Menu", "Escape"});                        // of the text box
    m_user->Press({"Return", "Tab", "Tab", "Tab", "Return"}); // the first Return must not start anything
    m_user->Await(Page::Done);
    m_user->Press({"alt+F4"});
    EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
    ExpectImage(m_packages.back());
}

// The keyboard comes back from the dialog at a slightly different moment each time, so one round proves little.
TEST_F(EndToEnd, ChoosesTheFolderByKeyboard)
{
    m_user->OpenSettings();
    m_user->Click(Spot::FolderBox);
    m_user->Press({"Tab"});
    for (int round = 0; round < 12; ++round) {
        m_user->Press({"Return"}); // on "Browse..."
        m_user->AwaitWindow("Select a folder");
        m_user->Type(m_target);
        m_user->Press({"Return"}); // the list of suggestions is still open then
        m_user->AwaitWindow("DownloadManager");
    }
    m_user->Press({"Tab", "Tab", "Return"});
    ExpectSuccess();
}

TEST_F(EndToEnd, PausesAndResumes)
{
    DownloadMost();
    m_user->Click(Spot::Pause);
    m_user->Await(Page::Paused);
    EXPECT_EQ(WrittenFragments().size(), 3u);
    m_site->ClearFaults();
    m_user->Click(Spot::Resume);
    ExpectSuccess();
}

TEST_F(EndToEnd, StopsAfterAsking)
{
    DownloadMost();
    ClickAndAnswer(Spot::Stop, Spot::No);
    m_user->AwaitPercent(75);
    ClickAndAnswer(Spot::Stop, Spot::Yes);
    m_user->Await(Page::Settings);
    ExpectNothingLeft();
    Close();
}

TEST_F(EndToEnd, StopsAfterAskingByKeyboard)
{
    DownloadMost();
    m_user->Press({"Tab", "Tab"}); // to Stop, which gets the focus back after each question
    for (const QStringList& refusal :
         {QStringList{"Tab", "Return"}, {"Right", "space"}, {"Escape"}, {"shift+Tab", "Return", "Escape"}}) {
        m_user->Press({"Return"});
        m_user->Await(Page::Question);
        m_user->Press(refusal);
        m_user->AwaitPercent(75);
    }
    m_user->Press({"Return"});
    m_user->Await(Page::Question);
    m_user->Press({"Return"});
    m_user->Await(Page::Settings);
    ExpectNothingLeft();
    Close();
}

TEST_F(EndToEnd, ClosesToResumeLater)
{
    DownloadMost();
    for (const char* key : {"Escape", "alt+F4"}) { // both close only the question
        m_user->Click(Spot::Close);
        m_user->Await(Page::Question);
        m_user->Press({key});
        m_user->AwaitPercent(75);
    }
    ClickAndAnswer(Spot::Close, Spot::Yes);
    EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
    EXPECT_TRUE(StartsAtLogin());

    m_site->ClearFaults();
    Restart();
    ExpectSuccess();
}

TEST_F(EndToEnd, ANewStartWaitsForAnInstanceThatIsClosing)
{
    DownloadMost();
    const int disk = CloseBesideHangingDisk();
    m_site->ClearFaults();
    const WizardUser next(m_screen);
    const WizardUser another(m_screen); // only brings the window of the other forward
    EXPECT_FALSE(next.Process().waitForFinished(500));
    close(disk);
    EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
    next.Await(Page::Done);
    ExpectImage(m_packages.back());
}

TEST_F(EndToEnd, ANewStartShowsAnInstanceThatCannotClose)
{
    DownloadMost();
    const int disk = CloseBesideHangingDisk();
    const std::unique_ptr<QProcess> console = m_screen.Start(DOWNLOAD_MANAGER, {"-g", "{1}"});
    const WizardUser next(m_screen);
    EXPECT_EQ(next.AwaitExitCode(), 0);
    m_user->AwaitPercent(75);
    EXPECT_TRUE(console->waitForFinished(Patience));
    EXPECT_EQ(console->exitCode(), 255);
    EXPECT_TRUE(console->readAllStandardError().startsWith("ERROR The program is already running."));
    close(disk);
    m_user->Await(Page::Paused); // it no longer closes
    m_user->Click(Spot::Close);
    EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
}

TEST_F(EndToEnd, ClosesAndRemovesTheDownload)
{
    DownloadMost();
    ClickAndAnswer(Spot::Close, Spot::No);
    EXPECT_EQ(m_user->AwaitExitCode(), ClosedByUser);
    ExpectNothingLeft();
    Restart();
    m_user->OpenSettings();
}

TEST_F(EndToEnd, ContinuesAfterBeingKilled)
{
    DownloadMost();
    m_user->Await("the saved progress", [&] { return WrittenFragments().size() == 3; });
    for (const int signal : {SIGKILL, SIGTERM, SIGHUP}) {
        m_user->AwaitPercent(75);
        kill(pid_t(m_user->Process().processId()), signal);
        ASSERT_TRUE(m_user->Process().waitForFinished(Patience));
        EXPECT_TRUE(StartsAtLogin());
        if (signal == SIGHUP)
            m_site->ClearFaults();
        Restart();
    }
    ExpectSuccess();
}

TEST_F(EndToEnd, EndsWhenAnotherProgramDestroysItsWindow)
{
    m_user->Await(Page::SelectMode);
    m_screen.Control({"search", "--onlyvisible", "--name", "^DownloadManager$", "windowclose"});
    EXPECT_EQ(m_user->AwaitExitCode(), DisplayLost);
}

TEST_F(EndToEnd, ShowsAFailingListAndFetchesItAgain)
{
    m_site->AddFault("/PackageList.xml", {Fault::Kind::Status, 500});
    m_user->Await(Page::SelectMode);
    m_user->Click(Spot::VirtualAppliance);
    m_user->Await(Page::ListFailed);
    m_site->ClearFaults();
    m_user->Click(Spot::Back);
    StartDownload();
    ExpectSuccess();
}

TEST_F(EndToEnd, RetriesAFailingFragment)
{
    m_site->AddFault(LastFragment, {Fault::Kind::Wrong, 7});
    StartDownload();
    m_user->Await(Page::Failed);
    m_site->ClearFaults();
    m_user->Click(Spot::Retry);
    m_user->Await(Page::Done);
    Close();
    ExpectImage(m_packages.back());
}

// A compositor fills the virtual screen with its one output, and centres the window there.
class Wayland : public OnScreen {
protected:
    Wayland() : OnScreen(VirtualScreen::Company::None)
    {
        const fs::path settings = m_root / "weston.ini";
        std::ofstream(settings) << "[core]\nbackend=x11-backend.so\nshell=kiosk-shell.so\n"
                                   "[keyboard]\nrepeat-rate=0\n"; // a busy machine may release a key late
        fs::permissions(m_root / "temp", fs::perms::owner_all);
        m_screen.SetVariable("XDG_RUNTIME_DIR", (m_root / "temp").c_str());
        m_compositor = m_screen.Start("weston", {QString("--config=") + settings.c_str(), "--socket=wayland",
                                                 "--use-pixman", "--width=1280", "--height=800"});
        m_screen.SetVariable("WAYLAND_DISPLAY", "wayland");
    }
    ~Wayland() override
    {
        m_user.reset();
        m_compositor->kill();
        m_compositor->waitForFinished();
    }

    // The compositor listens on its socket before it loads the shell.
    void SetUp() override
    {
        m_compositor->setReadChannel(QProcess::StandardError);
        for (QByteArray log; !log.contains("kiosk-shell.so"); log += m_compositor->readAll())
            ASSERT_TRUE(m_compositor->waitForReadyRead(Patience)) << log.toStdString();
        m_user.emplace(m_screen, WizardUser::Desktop::Wayland);
    }

    std::unique_ptr<QProcess> m_compositor;
};

TEST_F(Wayland, DownloadsWithMouseAndKeys)
{
    m_user->OpenSettings();
    m_user->Click(Spot::FolderBox);
    m_screen.Control({"key", "Menu", "End", "Return"}); // Select All; opening the menu must not close it
    m_user->Type(m_target);
    m_user->Click(Spot::Download + QPoint(35, 0)); // the compositor draws the pointer, which must not pass for a button
    ExpectSuccess();
}

} // namespace
