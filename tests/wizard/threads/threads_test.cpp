// The wizard's background work, without a window.

#include "common/helpers/modulepaths.h"
#include "tests/wizard/sitefixture.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/preloadthread.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <semaphore>

namespace {

using namespace std::chrono_literals;

// As the program does at its start; the modules are loaded only once.
const BOOL messageFileNamed = SetEnvironmentVariableW(L"GS_ErrorHandling_MessageFile", GetModulePath().c_str());

class WizardThreads : public testing::Test, protected SiteFixture {
protected:
    WizardThreads() { m_download.Choose(m_params); }

    // Looks only after a notification, so a change that is not reported fails the test.
    bool WaitFor(const std::function<bool()>& condition)
    {
        while (m_news.try_acquire_for(20s))
            if (condition())
                return true;
        return false;
    }
    bool WaitForEnd()
    {
        return WaitFor([&] { return !m_download.IsBusy(); });
    }
    void PauseAtLastFragment()
    {
        m_site.AddFault(LastFragment, Stall);
        m_download.Start();
        EXPECT_TRUE(WaitFor([&] { return m_download.GetStatus().DownloadedSize == 3 * FragmentSize; }));
        m_download.PauseAndWait();
        m_site.ClearFaults();
    }
    HRES End(DownloadEnd end)
    {
        m_download.End(end, L"End");
        std::optional<HRES> result;
        EXPECT_TRUE(WaitFor([&] { return (result = m_download.TakeEndResult()).has_value(); }));
        return result.value_or(E_FAIL);
    }
    PreloadResult Preload(DownloadMode mode)
    {
        m_preload.Start(mode);
        std::optional<PreloadResult> result;
        EXPECT_TRUE(WaitFor([&] { return (result = m_preload.TakeResult()).has_value(); }));
        return result.value_or(PreloadResult());
    }

    DownloadParams m_params{{}, PathFromLocal(m_target.string()), L"/sample/DownloadList.zip", {}};
    std::counting_semaphore<> m_news{0};
    DownloadThread m_download{[this] { m_news.release(); }};
    PreloadThread m_preload{[this] { m_news.release(); }};
};

TEST_F(WizardThreads, ResumesAfterPauseWithoutFetchingAgain)
{
    m_site.AddFault(LastFragment, Stall);
    m_download.Start();
    ASSERT_TRUE(WaitFor([&] { return m_download.GetStatus().DownloadedSize == 3 * FragmentSize; }));
    m_download.Start(); // must not wait for the running one
    m_download.PauseAndWait();
    EXPECT_EQ(m_download.GetStatus().State, DownloadState::Paused);
    EXPECT_EQ(m_download.GetStatus().GetPercent(), 75);

    m_site.ClearFaults();
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetImagePath(), PathFromLocal((m_target / "sample.img").string()));
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
    EXPECT_TRUE(End(DownloadEnd::Remove).Succeeded());
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(WizardThreads, IsResumableBeforeTheListHasArrived)
{
    m_params.Mode = DownloadMode::Appliance;
    m_download.Choose(m_params);
    m_site.AddFault("*/DownloadList.zip", Stall);
    m_download.Start();
    while (m_site.CountRequests("*/DownloadList.zip") == 0)
        std::this_thread::sleep_for(1ms);
    EXPECT_TRUE(FindPausedDownload()) << "as after a crash";
    m_download.PauseAndWait();
    EXPECT_EQ(m_download.GetStatus().State, DownloadState::Paused);
    EXPECT_FALSE(m_download.GetStatus().Failed);

    const std::optional<DownloadParams> paused = FindPausedDownload();
    ASSERT_TRUE(paused);
    EXPECT_EQ(paused->Mode, DownloadMode::Appliance);
    m_site.ClearFaults();
    m_download.Choose(*paused);
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(WizardThreads, DiscardAtAnyMomentLeavesTheFinishedImageOrNothing)
{
    std::mt19937 random(1);
    const auto runBriefly = [&] {
        m_download.Start();
        std::this_thread::sleep_for(std::chrono::microseconds(1 << random() % 17));
    };
    for (int round = 0; round < 40; ++round) {
        runBriefly();
        m_download.PauseAndWait();
        if (m_download.GetStatus().State == DownloadState::Paused) {
            EXPECT_TRUE(FindPausedDownload()) << round;
            runBriefly();
        }
        EXPECT_TRUE(End(DownloadEnd::Remove).Succeeded());
        const bool completed = m_download.GetStatus().State == DownloadState::Completed;
        ASSERT_TRUE(completed ? IsOnlyImageLeft() : IsNothingLeft()) << round;
        std::filesystem::remove(m_target / "sample.img");
    }
}

TEST_F(WizardThreads, ADiskThatIsAwayIsNotAnEmptyOne)
{
    PauseAtLastFragment();
    std::filesystem::rename(m_target, m_folder / "away");
    std::filesystem::create_directory(m_target); // the mount point, where the user may write

    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    const std::wstring error = m_download.GetStatus().ErrorMessage;
    EXPECT_NE(error.find(WideFromUtf8((m_target / "VelnoraDownloader").string())), error.npos) << Utf8FromWide(error);
    EXPECT_TRUE(m_download.GetStatus().CanRetry);
    EXPECT_TRUE(End(DownloadEnd::Remove).Failed());

    ASSERT_TRUE(std::filesystem::remove(m_target)) << "something was written there";
    std::filesystem::rename(m_folder / "away", m_target);
    EXPECT_TRUE(FindPausedDownload());
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(IsOnlyImageLeft());
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
}

TEST_F(WizardThreads, AnUnreadableProgressFileIsNotAMissingOne)
{
    PauseAtLastFragment();
    const std::filesystem::path progress = m_target / "VelnoraDownloader/DowloadProgress.xml";
    std::filesystem::resize_file(progress, 100);

    m_site.AddFault("*/DownloadList.zip", {Fault::Kind::Status, 503});
    m_download.Choose(m_params); // as after a restart
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetEndOnStop(), DownloadEnd::Ask);
    EXPECT_EQ(std::filesystem::file_size(progress), 100u) << "what it may still tell is lost";

    m_site.ClearFaults();
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(IsOnlyImageLeft());
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
}

TEST_F(WizardThreads, ALoginEntryThatCannotBeStoredIsAFailure)
{
    PauseAtLastFragment();
    const std::filesystem::path entries = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "autostart";
    std::filesystem::remove_all(entries);
    std::ofstream(entries) << "no folder";
    EXPECT_TRUE(End(DownloadEnd::Keep).Failed());
    std::filesystem::remove(entries);
    EXPECT_TRUE(End(DownloadEnd::Keep).Succeeded());
    EXPECT_FALSE(std::filesystem::is_empty(entries));
    EXPECT_TRUE(End(DownloadEnd::Remove).Succeeded());
    EXPECT_TRUE(std::filesystem::is_empty(entries));
}

TEST_F(WizardThreads, ANewDownloadKnowsNothingOfAnEarlierOne)
{
    m_params.HasArrived = true; // the settings page keeps the record of a download that was given up
    m_params.DestFolder += L"\\missing";
    m_download.Choose(m_params);
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetEndOnStop(), DownloadEnd::Remove);
}

// Interrupts and fails a download at random, ejects its disk, restarts the program and answers as a user may. Beside it
// runs a plain model of what must be on the disk, and of what the program can know of it.
class UnfinishedDownload : public WizardThreads {
protected:
    void StartProgram()
    {
        RemoveMountPoint();
        m_program.emplace([this] { m_news.release(); });
        const std::optional<DownloadParams> paused = m_isDiskThere ? FindPausedDownload() : std::nullopt;
        m_wasLeft = m_isOpened = paused.has_value();
        m_program->Choose(paused.value_or(m_params), m_wasLeft);
        m_knowsOfArrival = m_wasLeft && m_hasArrived;
    }
    void Attempt()
    {
        m_site.ClearFaults();
        m_site.AddFault(Pick({"*/DownloadList.zip", "*/fragment-000?", LastFragment, "*/none"}),
                        Pick({Stall, Fault{Fault::Kind::Status, 503}, Fault{Fault::Kind::Reset, 50}}));
        m_program->Start();
        std::this_thread::sleep_for(std::chrono::milliseconds(1 << m_random() % 8));
        m_program->PauseAndWait();
        if (!m_isDiskThere)
            return;
        m_isOpened = true;
        if (m_program->GetStatus().State == DownloadState::Completed) {
            EXPECT_TRUE(IsOnlyImageLeft());
            std::filesystem::remove(m_target / "sample.img");
            m_hasArrived = false;
            StartProgram();
            return;
        }
        const std::optional<DownloadParams> found = FindPausedDownload();
        ASSERT_TRUE(found);
        EXPECT_TRUE(found->HasArrived || !m_hasArrived) << "lost";
        m_hasArrived = m_knowsOfArrival = found->HasArrived;
    }
    void EjectOrInsertDisk()
    {
        EXPECT_EQ(CountOpenFiles(), 0);
        RemoveMountPoint();
        std::filesystem::rename(m_isDiskThere ? m_target : m_away, m_isDiskThere ? m_away : m_target);
        m_isDiskThere = !m_isDiskThere;
        if (!m_isDiskThere && m_knowsOfArrival)
            std::filesystem::create_directory(m_target);
    }
    void Leave()
    {
        DownloadEnd end = Pick({m_program->GetEndOnStop(), m_program->GetEndOnClose()});
        if (end == DownloadEnd::Ask)
            end = Pick({DownloadEnd::Keep, DownloadEnd::Remove});
        if (end == DownloadEnd::None)
            return;
        m_program->End(end, L"Leave");
        m_program->PauseAndWait();
        const std::optional<HRES> result = m_program->TakeEndResult();
        ASSERT_TRUE(result);
        const bool removes = end == DownloadEnd::Remove && m_isOpened;
        EXPECT_EQ(result->Failed(), removes && !m_isDiskThere);
        if (removes && m_isDiskThere) {
            EXPECT_TRUE(IsNothingLeft());
            m_hasArrived = false;
        }
        StartProgram();
    }
    void CheckWhatMayHappenNext()
    {
        DownloadEnd onStop = DownloadEnd::None;
        DownloadEnd onClose = DownloadEnd::None;
        if (m_program->GetStatus().State == DownloadState::Paused) {
            onClose = DownloadEnd::Keep;
        } else if (m_program->GetStatus().Failed) {
            onStop = m_knowsOfArrival ? DownloadEnd::Ask : DownloadEnd::Remove;
            onClose = m_wasLeft && !m_knowsOfArrival ? DownloadEnd::Keep : onStop;
        }
        EXPECT_EQ(m_program->GetEndOnStop(), onStop);
        EXPECT_EQ(m_program->GetEndOnClose(), onClose);
    }

    template <class Choice>
    Choice Pick(std::initializer_list<Choice> choices)
    {
        return choices.begin()[m_random() % choices.size()];
    }

private:
    void RemoveMountPoint()
    {
        if (!m_isDiskThere)
            std::filesystem::remove(m_target); // throws when something was written there
    }
    int CountOpenFiles() const
    {
        int count = 0;
        for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
            std::error_code closed;
            count += std::filesystem::read_symlink(entry, closed).string().starts_with(m_target.string());
        }
        return count;
    }

    const std::filesystem::path m_away = m_folder / "away";
    std::mt19937 m_random{GTEST_FLAG_GET(shuffle) ? unsigned(testing::UnitTest::GetInstance()->random_seed()) : 1};
    std::optional<DownloadThread> m_program;
    bool m_isDiskThere = true;
    bool m_hasArrived = false;     // on the disk, wherever that is
    bool m_knowsOfArrival = false; // the program
    bool m_wasLeft = false;        // by an earlier run
    bool m_isOpened = false;
};

TEST_F(UnfinishedDownload, EndsOnlyByCompletionOrTheUsersAnswer)
{
    const std::initializer_list<std::function<void()>> actions = {
        [&] { Attempt(); }, [&] { Attempt(); }, [&] { EjectOrInsertDisk(); }, [&] { Leave(); }, [&] { StartProgram(); },
    };
    StartProgram();
    for (int step = 0; step < 300 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        Pick(actions)();
        CheckWhatMayHappenNext();
    }
}

TEST_F(WizardThreads, PreloadFetchesOnceAndPicksTheKind)
{
    Offer({{.type = "Setup", .folder = "a", .title = "First"}, {.guid = "{2}", .folder = "b", .title = "Second"}});
    const PreloadResult setups = Preload(DownloadMode::Setup);
    ASSERT_EQ(setups.packages.size(), 1u);
    EXPECT_EQ(setups.packages[0].name, L"First");
    EXPECT_FALSE(m_preload.TakeResult());
    EXPECT_EQ(Preload(DownloadMode::Appliance).packages.at(0).location, L"/b/DownloadList.zip");
    EXPECT_EQ(m_site.CountRequests("/PackageList.xml"), 1);
}

TEST_F(WizardThreads, PreloadReportsEachFailureAndRecovers)
{
    const auto errorFor = [&](const char* document) {
        std::ofstream(m_folder / "site/PackageList.xml") << document;
        return Preload(DownloadMode::Setup).errorMessage;
    };
    m_site.AddFault("/PackageList.xml", {Fault::Kind::Status, 404, 3});
    EXPECT_TRUE(errorFor("<nr/>").starts_with(L"Error 404: "));
    EXPECT_NE(errorFor("<html>Welcome to our hotel").find(L"wants you to log in"), std::wstring::npos);
    EXPECT_EQ(errorFor(R"(<nr><n n="x" t="Other"/></nr>)"), L"Error 134: Internal error.");
    EXPECT_EQ(errorFor(R"(<nr><n n="x" t="PackageList"/></nr>)"), L"Error 149: Internal error.");
}

TEST_F(WizardThreads, EveryStartUsesTheProxyOfNow)
{
    const auto setProxy = [](const char* proxy) {
        std::ofstream(std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc")
            << "[Proxy Settings]\nProxyType=1\nhttpProxy=" << proxy << "\n";
    };
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
    setProxy("http://127.0.0.1:1");
    EXPECT_NE(Preload(DownloadMode::Appliance).errorMessage, L"");
    setProxy("");
    EXPECT_EQ(Preload(DownloadMode::Appliance).errorMessage, L"");

    setProxy("http://127.0.0.1:1");
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(m_download.GetStatus().Failed);
    setProxy("");
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetStatus().State, DownloadState::Completed);
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
}

TEST_F(WizardThreads, NothingIsFetchedWhileTheProxySettingsCannotBeRead)
{
    const std::filesystem::path file = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc";
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
    const std::wstring reason = L"The proxy settings of your desktop cannot be read: " + WideFromUtf8(file.string());
    EXPECT_NE(Preload(DownloadMode::Appliance).errorMessage.find(reason), std::wstring::npos);
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_NE(m_download.GetStatus().ErrorMessage.find(reason), std::wstring::npos);
    EXPECT_EQ(m_site.CountRequests("*"), 0);

    std::filesystem::remove(file);
    ASSERT_TRUE(m_download.GetStatus().CanRetry);
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetStatus().State, DownloadState::Completed);
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
}

TEST_F(WizardThreads, AnAutomaticProxyDoesNotHideTheOneOfTheEnvironment)
{
    const std::filesystem::path file = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "kioslaverc";
    std::ofstream(file) << "[Proxy Settings]\nProxyType=2\nProxy Config Script=http://wpad/wpad.dat\n";
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
    SetEnvironmentVariableW(L"http_proxy", WideFromUtf8(m_site.GetAddress()).c_str());
    SetEnvironmentVariableW(L"GS_WebConfig_BaseURL", L"http://only-the-proxy-knows.invalid/");
    m_download.Start();
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetStatus().ErrorMessage, L"");
    EXPECT_TRUE(IsOnlyImageLeft());
    for (const wchar_t* variable : {L"http_proxy", L"XDG_CURRENT_DESKTOP"})
        SetEnvironmentVariableW(variable, nullptr);
    std::filesystem::remove(file);
}

TEST_F(WizardThreads, PreloadOfAStalledSiteHasNoResultAndCanBeReplaced)
{
    m_site.AddFault("/PackageList.xml", {Fault::Kind::Stall, 10, 1});
    m_preload.Start(DownloadMode::Setup);
    while (m_site.CountRequests("/PackageList.xml") == 0)
        std::this_thread::sleep_for(1ms);
    EXPECT_FALSE(m_preload.TakeResult());
    EXPECT_EQ(Preload(DownloadMode::Appliance).packages.size(), 1u);
}

} // namespace
