#pragma once
// A sample package of 16 fragments on a site of its own, and the engine that downloads it.

#include "common/errorhandling/errorhandling.h"
#include "tests/downloadmaster/transferfixture.h"
#include "tests/samplesite/samplepackage.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include <functional>
#include <utility>
#include <vector>

namespace fs = std::filesystem;
using Names = std::vector<std::string>;

class EngineTest : public TransferTest, public DownloadObserver {
protected:
    EngineTest() : m_site(SiteOptions())
    {
        m_package.fragmentSize = 256 << 10;
        MakeSamplePackage(m_root / "site", m_package);
        MakePackageList(m_root / "site", {m_package});
        SetBaseURL(m_site.GetAddress());
        m_params.DestFolder = GetTargetFolder();
        m_params.ListURL = L"/sample/DownloadList.zip";
        m_params.Mode = DownloadMode::Appliance;
    }

    void OnStarted(uint64_t) override {}
    void OnProgress(uint64_t downloadedSize, bool allWritten) override
    {
        m_onProgress(downloadedSize);
        if (allWritten && m_whenAllWritten)
            std::exchange(m_whenAllWritten, {})();
    }

    DownloadOutcome RunJob(DownloadJob& job) { return job.Run(*this, std::chrono::seconds(60)); }
    DownloadOutcome Download()
    {
        DownloadJob job(m_params);
        return RunJob(job);
    }

    // The text of the exception with which a job ends; empty when it throws none. Nothing of the download stays.
    std::string GetRefusal()
    {
        DownloadJob job(m_params);
        try {
            RunJob(job);
            return {};
        } catch (const HRX& error) {
            TryDiscard();
            return Utf8FromWide(FormatErrorText(error));
        }
    }

    bool TryDiscard()
    {
        try {
            DiscardDownload(m_params);
            return true;
        } catch (const HRX&) {
            return false;
        }
    }

    // Leaves a download that has failed at its last fragment.
    void FailOnce()
    {
        m_site.AddFault("*/fragment-0016", {Fault::Kind::Status, 503});
        EXPECT_EQ(Download(), DownloadOutcome::Failed);
        m_site.ClearFaults();
    }

    Names FilesInTarget() const
    {
        Names names;
        for (const auto& entry : fs::directory_iterator(m_target))
            names.push_back(entry.path().filename());
        return names;
    }

    const fs::path m_target = m_root / "target";
    const fs::path m_work = m_target / "VelnoraDownloader";
    const fs::path m_image = m_target / "sample.img";
    SamplePackage m_package;
    SampleSite m_site;
    DownloadParams m_params;
    std::function<void(uint64_t)> m_onProgress = [](uint64_t) {};
    std::function<void()> m_whenAllWritten;
};
