#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"

#include "common/errorhandling/errorhandling.h"
#include "tests/downloadmaster/transferfixture.h"
#include "tests/samplesite/samplepackage.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

namespace {

class EngineTest : public TransferTest {
protected:
    EngineTest() : m_site(SiteOptions())
    {
        m_package.fragmentSize = 256 << 10;
        MakeSamplePackage(m_root / "site", m_package);
    }

    void Initialize(const std::wstring& folder)
    {
        m_engine.Initialize(WideFromUtf8(m_site.GetAddress()), L"/sample/DownloadList.zip", folder,
                            DownloadMode::Appliance);
    }

    // As a front end does it. False when the engine was stopped.
    bool Download(const std::atomic<bool>& stop)
    {
        const auto waitFor = [&](auto&& isDone) {
            while (!stop && !m_engine.HasError() && !isDone())
                m_engine.WaitForNews(10);
            return !stop && !m_engine.HasError();
        };
        if (!m_engine.StartDownload() || !waitFor([&] { return m_engine.IsDownloadCompleted(); }))
            return false;
        m_engine.StartCheckResult();
        return waitFor([&] { return m_engine.IsResultChecked(); });
    }

    std::vector<std::string> FilesInTarget() const
    {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::directory_iterator(m_root / "target"))
            names.push_back(entry.path().filename());
        return names;
    }

    SamplePackage m_package;
    SampleSite m_site;
    CDownloadMaster m_engine{3, L"Work", L"Progress.xml", L"Start", L"Path"};
};

TEST_F(EngineTest, ADownloadThatCannotBeginLeavesTheLastOneAlone)
{
    Initialize(GetTargetFolder());
    ASSERT_TRUE(Download(false));
    m_engine.Cancel(true);
    EXPECT_EQ(m_engine.GetImageName(), L"sample.img");

    EXPECT_THROW(Initialize(GetTargetFolder() + L"\\missing"), HRX);
    m_engine.Cancel(false);
    EXPECT_EQ(FilesInTarget(), std::vector<std::string>{"sample.img"});
}

TEST_F(EngineTest, CanBePausedAndCancelledAtAnyMoment)
{
    m_site.AddFault("*/fragment-*", {Fault::Kind::Slow, 10 << 20});
    for (int round = 0; round < 30; ++round) {
        SCOPED_TRACE(round);
        Initialize(GetTargetFolder());
        std::atomic<bool> stop = false;
        std::thread download([&] { Download(stop); });
        std::this_thread::sleep_for(std::chrono::milliseconds(round * 7 % 60));
        const bool pause = round % 3 != 2;
        if (pause)
            m_engine.Pause();
        else
            m_engine.Cancel(false);
        stop = true;
        download.join();
        if (!pause) {
            EXPECT_EQ(FilesInTarget(), std::vector<std::string>{});
            EXPECT_EQ(CRunManager().GetProgressPath(L"Path"), L"");
        }
        EXPECT_FALSE(m_engine.HasError());
    }
    m_site.ClearFaults();
    Initialize(GetTargetFolder());
    EXPECT_TRUE(Download(false));
    m_engine.Cancel(true);
    EXPECT_EQ(FilesInTarget(), std::vector<std::string>{"sample.img"});
}

} // namespace
