#pragma once
// A sample site that the program is set to use, and an empty folder to download into.

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/text.h"
#include "tests/samplesite/samplepackage.h"
#include "tests/samplesite/samplesite.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include <set>

class SiteFixture {
protected:
    using Names = std::set<std::string>;
    static constexpr uint64_t FragmentSize = 1 << 20;
    static constexpr char LastFragment[] = "*/fragment-0004";
    inline static const Fault Stall{Fault::Kind::Stall, 100};

    SiteFixture()
    {
        std::filesystem::create_directories(m_folder / "site");
        std::filesystem::create_directories(m_target);
        SetEnvironmentVariableW(L"GS_WebConfig_BaseURL", WideFromUtf8(m_site.GetAddress()).c_str());
        Offer({{}});
    }
    ~SiteFixture()
    {
        std::filesystem::remove_all(m_folder);
        CRunManager().RemoveProgressPath(
            DownloadNames::FromResources().progressPathValue); // the next test starts afresh
    }

    void Offer(std::vector<SamplePackage> packages) const
    {
        for (SamplePackage& package : packages)
            MakeSamplePackage(m_folder / "site", package);
        MakePackageList(m_folder / "site", packages);
    }

    Names TargetFiles() const
    {
        Names names;
        for (const auto& entry : std::filesystem::directory_iterator(m_target))
            names.insert(entry.path().filename());
        return names;
    }
    bool IsOnlyImageLeft() const { return TargetFiles() == Names{"sample.img"} && !FindPausedDownload(); }
    bool IsNothingLeft() const { return TargetFiles().empty() && !FindPausedDownload(); }

    const std::filesystem::path m_folder = std::filesystem::temp_directory_path() / "wizard";
    const std::filesystem::path m_target = m_folder / "target";
    SampleSite m_site{{.folder = m_folder / "site"}};
};
