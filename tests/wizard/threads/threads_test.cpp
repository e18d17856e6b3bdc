// The wizard's background work, without a window.

#include "tests/wizard/sitefixture.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/downloadthread.h"
#include "tools/appliancedownloader/downloaderui/wizard/threads/preloadthread.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>
#include <semaphore>

namespace {

using namespace std::chrono_literals;

class WizardThreads : public testing::Test, protected SiteFixture {
protected:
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
        return WaitFor([&] { return !m_download.IsInProgress(); });
    }
    void Discard()
    {
        m_download.Discard(L"Discard", true);
        std::optional<HRES> result;
        ASSERT_TRUE(WaitFor([&] { return (result = m_download.TakeDiscardResult()).has_value(); }));
        EXPECT_TRUE(result->Succeeded());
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
    m_download.Start(m_params);
    ASSERT_TRUE(WaitFor([&] { return m_download.GetStatus().DownloadedSize == 3 * FragmentSize; }));
    m_download.Start(m_params); // must not wait for the running one
    m_download.PauseAndWait();
    EXPECT_EQ(m_download.GetStatus().State, DownloadState::Paused);
    EXPECT_EQ(m_download.GetStatus().GetPercent(), 75);

    m_site.ClearFaults();
    m_download.Start(m_params);
    ASSERT_TRUE(WaitForEnd());
    EXPECT_EQ(m_download.GetImagePath(), PathFromLocal((m_target / "sample.img").string()));
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
    Discard();
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(WizardThreads, IsResumableBeforeTheListHasArrived)
{
    m_params.Mode = DownloadMode::Appliance;
    m_site.AddFault("*/DownloadList.zip", Stall);
    m_download.Start(m_params);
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
    m_download.Start(*paused);
    ASSERT_TRUE(WaitForEnd());
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(WizardThreads, DiscardAtAnyMomentLeavesTheFinishedImageOrNothing)
{
    std::mt19937 random(1);
    const auto runBriefly = [&] {
        m_download.Start(m_params);
        std::this_thread::sleep_for(std::chrono::microseconds(1 << random() % 17));
    };
    for (int round = 0; round < 40; ++round) {
        runBriefly();
        m_download.PauseAndWait();
        if (m_download.GetStatus().State == DownloadState::Paused) {
            EXPECT_TRUE(FindPausedDownload()) << round;
            runBriefly();
        }
        Discard();
        const bool completed = m_download.GetStatus().State == DownloadState::Completed;
        ASSERT_TRUE(completed ? IsOnlyImageLeft() : IsNothingLeft()) << round;
        std::filesystem::remove(m_target / "sample.img");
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
    EXPECT_NE(errorFor("<html>Please log in"), L"");
    EXPECT_EQ(errorFor(R"(<nr><n n="x" t="Other"/></nr>)"), L"Error 134: Internal error.");
    EXPECT_EQ(errorFor(R"(<nr><n n="x" t="PackageList"/></nr>)"), L"Error 149: Internal error.");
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
