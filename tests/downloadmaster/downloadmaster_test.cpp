#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"

#include "common/datacompressor/ziparchive.h"
#include "common/errorhandling/errorhandling.h"
#include "tests/downloadmaster/enginefixture.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/runmanager.h"

#include <linux/capability.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// The administrator may read and write protected files. This takes that right from the calling thread and gives it
// back.
void RespectPermissions(bool respect)
{
    constexpr uint32_t Override = 1 << CAP_DAC_OVERRIDE | 1 << CAP_DAC_READ_SEARCH;
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct rights[2]{};
    ASSERT_EQ(syscall(SYS_capget, &header, rights), 0);
    rights[0].effective =
        respect ? rights[0].effective & ~Override : rights[0].effective | (rights[0].permitted & Override);
    ASSERT_EQ(syscall(SYS_capset, &header, rights), 0);
}

// Makes an archive with one entry in place of the package's own list.
void OfferList(const fs::path& site, const wchar_t* entry, const std::string& text)
{
    const fs::path archive = site / "sample/DownloadList.zip";
    fs::remove(archive);
    DataCompressor::ZipArchive zip(PathFromLocal(archive.string()).c_str());
    zip.CreateEntry(entry);
    zip.Write(text.data(), uint32_t(text.size()));
}

TEST_F(EngineTest, AFinishedImageIsNeverDiscarded)
{
    DownloadJob job(m_params);
    ASSERT_EQ(RunJob(job), DownloadOutcome::Completed);
    EXPECT_EQ(job.GetParams().ResultPath, L"sample.img");
    DiscardDownload(m_params);

    m_params.DestFolder += L"\\missing";
    EXPECT_NE(GetRefusal().find("The folder cannot be found: " + (m_target / "missing").string()), std::string::npos);
    EXPECT_EQ(FilesInTarget(), Names{"sample.img"});
}

TEST_F(EngineTest, CanBeStoppedAndDiscardedAtAnyMoment)
{
    m_site.AddFault("*/fragment-0016", {Fault::Kind::Stall, 1000});
    m_site.AddFault("*/fragment-*", {Fault::Kind::Slow, 10 << 20});
    for (int round = 0; round < 30; ++round) {
        SCOPED_TRACE(round);
        DownloadJob job(m_params);
        if (round % 5 == 0)
            job.RequestStop();
        std::thread download([&] { EXPECT_EQ(RunJob(job), DownloadOutcome::Stopped); });
        std::this_thread::sleep_for(std::chrono::milliseconds(round * 7 % 60));
        job.RequestStop();
        download.join();
        EXPECT_EQ(job.GetErrorMessage(), L"");
        if (round % 3 == 2) {
            DiscardDownload(m_params);
            EXPECT_EQ(FilesInTarget(), Names{});
            EXPECT_FALSE(FindPausedDownload());
        }
    }
    m_site.ClearFaults();
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
    EXPECT_EQ(FilesInTarget(), Names{"sample.img"});
}

TEST_F(EngineTest, NamesAProgressFileThatCannotBeRead)
{
    FailOnce();
    const fs::path progress = m_work / "DowloadProgress.xml";
    const auto expectNamed = [&] {
        try {
            FindPausedDownload();
            ADD_FAILURE();
        } catch (const HRX&) {
            const std::string text = Utf8FromWide(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
            EXPECT_TRUE(text.ends_with(": " + progress.string())) << text;
        }
    };
    for (const char* damaged : {"", "<nr><n n='Image", "<nr/>"}) {
        WriteFileText(progress, damaged);
        expectNamed();
    }
    fs::remove(progress);
    EXPECT_FALSE(FindPausedDownload());
    fs::create_directory(progress);
    expectNamed();
}

TEST_F(EngineTest, ResumesOnlyFromAWorkingFolder)
{
    FailOnce();
    const std::optional<DownloadParams> paused = FindPausedDownload();
    ASSERT_TRUE(paused);
    EXPECT_EQ(paused->DestFolder + paused->ResultPath, PathFromLocal(m_image.string()));
    EXPECT_EQ(paused->Mode, DownloadMode::Appliance);

    fs::permissions(m_work, fs::perms::none);
    RespectPermissions(true);
    EXPECT_THROW(FindPausedDownload(), HRX) << "what cannot be read is not absent";
    RespectPermissions(false);
    fs::permissions(m_work, fs::perms::owner_all);

    // The registry now names a folder of the user's that happens to hold a progress file.
    const DownloadNames names = DownloadNames::FromResources();
    fs::copy(m_work, m_target / "documents");
    CRunManager().SetProgressPath(names.progressPathValue, GetTargetFolder() + L"\\documents\\");
    EXPECT_FALSE(FindPausedDownload());
    CDownloadMaster engine(1, names);
    EXPECT_THROW(engine.Initialize(L"", L"", L"", DownloadMode::Setup), HRX);
    engine.Cancel(false);
    EXPECT_FALSE(fs::is_empty(m_target / "documents"));

    m_params = *paused;
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
    EXPECT_EQ(m_site.CountRequests("*/DownloadList.zip"), 1);
}

TEST_F(EngineTest, AnImageThatCannotBeReadIsNotAMissingOne)
{
    FailOnce();
    fs::remove(m_image);
    fs::create_symlink(m_image, m_image); // which leads nowhere
    DownloadJob job(m_params);
    EXPECT_THROW(RunJob(job), HRX);
    EXPECT_TRUE(job.GetParams().HasArrived);
}

TEST_F(EngineTest, WritesAndDeletesNothingThroughALink)
{
    const fs::path documents = m_target / "documents";
    fs::create_directory(documents);
    WriteFileText(documents / "letter", "mine");

    fs::create_directory_symlink(documents, m_work);
    EXPECT_NE(GetRefusal().find(m_work.string() + ". It is a link"), std::string::npos);
    fs::remove(m_work);
    fs::create_symlink(documents / "letter", m_image);
    EXPECT_NE(GetRefusal().find(m_image.string() + ". It is a link"), std::string::npos);
    EXPECT_TRUE(fs::remove(m_image)) << "the user's link was deleted";

    fs::create_directory(m_work);
    for (const char* name : {"DowloadProgress.xml", "DowloadProgress.xml.bak", "DownloadList.xml", "fragment-0001"})
        fs::create_symlink(documents / "letter", m_work / name);
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
    EXPECT_EQ(ReadTarget("documents/letter"), "mine");
}

TEST_F(EngineTest, KeepsToItsWorkingFolderWhenAnotherTakesItsPlace)
{
    const fs::path documents = m_target / "documents";
    fs::create_directory(documents);
    for (const char* name : {"fragment-0015", "DownloadList.xml"})
        WriteFileText(documents / name, "mine");

    m_site.AddFault("*/fragment-*", {Fault::Kind::Slow, 4 << 20});
    m_onProgress = [&](uint64_t size) {
        if (size == 0 || fs::is_symlink(m_work))
            return;
        fs::rename(m_work, m_target / "moved");
        fs::create_directory_symlink(documents, m_work);
    };
    DownloadJob job(m_params);
    EXPECT_EQ(job.Run(*this, std::chrono::milliseconds(5)), DownloadOutcome::Completed);
    EXPECT_TRUE(fs::is_symlink(m_work));
    EXPECT_FALSE(fs::exists(m_target / "moved"));
    EXPECT_EQ(ReadTarget("documents/fragment-0015") + ReadTarget("documents/DownloadList.xml"), "minemine");
    EXPECT_EQ(std::distance(fs::directory_iterator(documents), {}), 2);
}

TEST_F(EngineTest, RefusesTheWorkingFolderOfAnotherUser)
{
    constexpr uid_t Stranger = 54321;
    fs::create_directory(m_work);
    if (chown(m_work.c_str(), Stranger, Stranger) != 0)
        GTEST_SKIP() << "needs the right to change owners";
    EXPECT_NE(GetRefusal().find("another user"), std::string::npos);
    EXPECT_TRUE(fs::exists(m_work));
    ASSERT_EQ(chown(m_target.c_str(), Stranger, Stranger), 0); // as on a disk that gives all files one owner
    EXPECT_EQ(GetRefusal(), "");
}

TEST_F(EngineTest, DiscardsTheImageOnlyWhenTheDownloadHasChangedIt)
{
    ASSERT_EQ(Download(), DownloadOutcome::Completed);
    const std::string image = ReadTarget("sample.img");

    DownloadJob repeated(m_params);
    m_whenAllWritten = [&] { repeated.RequestStop(); };
    EXPECT_EQ(RunJob(repeated), DownloadOutcome::Stopped);
    DiscardDownload(m_params);
    EXPECT_TRUE(ReadTarget("sample.img") == image);

    // New releases, at first without their fragments. Each discarding job knows only what the job before it has saved.
    m_package.seed = 2;
    m_site.AddFault("*/fragment-*", {Fault::Kind::Status, 503});
    for (const int growth : {-1000, 2000, -1000}) {
        m_package.imageSize += growth;
        MakeSamplePackage(m_root / "site", m_package);
        EXPECT_EQ(Download(), DownloadOutcome::Failed);
        DiscardDownload(m_params);
        EXPECT_TRUE(ReadTarget("sample.img") == image) << growth;
    }

    m_site.ClearFaults();
    m_onProgress = [&](uint64_t size) {
        const Package saved = Package::LoadXML(PathFromLocal((m_work / "DowloadProgress.xml").string()));
        EXPECT_TRUE(size == 0 || saved.GetImageRecord().changed) << "a crash may come at any moment";
    };
    FailOnce();
    DiscardDownload(m_params);
    EXPECT_EQ(FilesInTarget(), Names{});
}

// After a failure, the wizard advises the user to download the image by hand.
TEST_F(EngineTest, DiscardsNoFileThatAnotherProgramHasPutInThePlaceOfTheImage)
{
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"replaced",
         [&] {
             WriteFileText(m_root / "by hand", "mine");
             fs::rename(m_root / "by hand", m_image);
         }},
        {"overwritten", [&] { WriteFileText(m_image, "mine"); }},
    };
    for (const auto& [name, action] : cases) {
        for (const bool retried : {false, true}) {
            m_site.AddFault("*/fragment-0016", {Fault::Kind::Status, 404});
            auto job = std::make_unique<DownloadJob>(m_params);
            EXPECT_EQ(RunJob(*job), DownloadOutcome::Failed);
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // some file systems keep times so coarsely
            action();
            if (retried) { // and fails before it opens the image
                m_site.AddFault("*/DownloadList.zip", {Fault::Kind::Status, 503});
                job = std::make_unique<DownloadJob>(m_params);
                EXPECT_EQ(RunJob(*job), DownloadOutcome::Failed);
            }
            DiscardDownload(m_params);
            EXPECT_EQ(ReadTarget("sample.img"), "mine") << name << retried;
            EXPECT_EQ(FilesInTarget(), Names{"sample.img"}) << name << retried;
            m_site.ClearFaults();
        }
    }
}

TEST_F(EngineTest, DiscardsTheImageWhenAnOlderVersionHasSavedTheProgress)
{
    WriteFileText(m_image, std::string(m_package.imageSize, 'x'));
    m_site.AddFault("*/fragment-*", {Fault::Kind::Status, 503});
    EXPECT_EQ(Download(), DownloadOutcome::Failed);
    std::string progress = ReadTarget("VelnoraDownloader/DowloadProgress.xml");
    const std::string mark = "ImageChanged"; // unknown to that version
    ASSERT_NE(progress.find(mark), progress.npos);
    WriteFileText(m_work / "DowloadProgress.xml", progress.replace(progress.find(mark), mark.size(), "Nothing"));
    DiscardDownload(m_params);
    EXPECT_EQ(FilesInTarget(), Names{});
}

TEST_F(EngineTest, LeavesAnImageThatTheUserHasProtected)
{
    WriteFileText(m_image, "mine");
    fs::permissions(m_image, fs::perms::owner_read);
    RespectPermissions(true);
    const std::string refusal = GetRefusal();
    RespectPermissions(false);
    EXPECT_NE(refusal.find("Access is denied."), std::string::npos) << refusal;
    EXPECT_NE(refusal.find(m_image.string()), std::string::npos) << refusal;
    EXPECT_EQ(FilesInTarget(), Names{"sample.img"});
}

TEST_F(EngineTest, RemembersADownloadWhoseImageCannotBeRemoved)
{
    FailOnce();
    fs::permissions(m_target, fs::perms::owner_read | fs::perms::owner_exec);
    RespectPermissions(true);
    EXPECT_FALSE(TryDiscard());
    RespectPermissions(false);
    fs::permissions(m_target, fs::perms::owner_all);
    const std::optional<DownloadParams> kept = FindPausedDownload();
    EXPECT_TRUE(kept && kept->HasArrived);
    EXPECT_TRUE(TryDiscard());
    EXPECT_EQ(FilesInTarget(), Names{});
}

TEST_F(EngineTest, RemovesAnUnfinishedImageThatThePackageNoLongerNames)
{
    m_site.AddFault("*/fragment-0016", {Fault::Kind::Status, 404});
    EXPECT_EQ(Download(), DownloadOutcome::Failed);
    m_package.imageName = "renamed.img";
    MakeSamplePackage(m_root / "site", m_package);
    EXPECT_EQ(Download(), DownloadOutcome::Failed);
    DiscardDownload(m_params);
    EXPECT_EQ(FilesInTarget(), Names{});
}

TEST_F(EngineTest, NoticesAnImageChangedByAnotherProgram)
{
    const std::pair<std::function<void()>, DownloadOutcome> cases[] = {
        {[&] { std::fstream(m_image).write("bad", 3); }, DownloadOutcome::Failed},
        {[&] {
             WriteFileText(m_target / "other", std::string(m_package.imageSize, 'x'));
             fs::rename(m_target / "other", m_image);
         },
         DownloadOutcome::Failed},
        {[&] { fs::permissions(m_image, fs::perms::owner_all); }, DownloadOutcome::Completed},
    };
    m_site.AddFault("*/fragment-0016", {Fault::Kind::Slow, 1 << 20}); // meanwhile the start of the image is hashed
    for (const auto& [change, outcome] : cases) {
        fs::remove_all(m_work);
        fs::remove(m_image);
        m_whenAllWritten = change;
        DownloadJob job(m_params);
        EXPECT_EQ(RunJob(job), outcome);
        // Most of the image is still right, so the wizard must ask before it removes it.
        EXPECT_EQ(job.GetParams().HasArrived, outcome == DownloadOutcome::Failed);
    }
}

TEST_F(EngineTest, NoticesANewVersionWhoseLastFragmentIsLonger)
{
    m_package.imageSize -= 1000;
    MakeSamplePackage(m_root / "site", m_package);
    m_site.AddFault("*/fragment-0016", {Fault::Kind::Stall, 0});
    DownloadJob paused(m_params);
    m_onProgress = [&](uint64_t size) {
        if (size == 15 * m_package.fragmentSize)
            paused.RequestStop();
    };
    ASSERT_EQ(paused.Run(*this, std::chrono::milliseconds(5)), DownloadOutcome::Stopped);

    m_site.ClearFaults();
    m_package.imageSize += 1000;
    MakeSamplePackage(m_root / "site", m_package);
    EXPECT_EQ(Download(), DownloadOutcome::Failed);
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
}

// It would name any file of the folder as the image, which the user's next "Stop" deletes.
TEST_F(EngineTest, TheSiteCannotPlantAProgressFile)
{
    const auto progressFor = [](const std::string& location) {
        return R"(<nr><n n="Image"><a n="ImageName" v="letter"/><a n="ImageSize" v="4"/><a n="ImageHash" v="0"/>)"
               R"(<a n="ListURL" v="http://site)" +
               location + R"("/></n></nr>)";
    };
    OfferList(m_root / "site", L"DowloadProgress.xml", progressFor("/sample/DownloadList.zip"));
    WriteFileText(m_root / "site/sample/DowloadProgress.xml", progressFor("/sample/DowloadProgress.xml"));
    WriteFileText(m_target / "letter", "mine");
    for (const wchar_t* location : {L"/sample/DownloadList.zip", L"/sample/DowloadProgress.xml"}) {
        m_params.ListURL = location;
        EXPECT_NE(GetRefusal(), "");
        EXPECT_EQ(FilesInTarget(), Names{"letter"});
    }
}

TEST_F(EngineTest, DoesNotKeepAListThatLacksAnAttribute)
{
    OfferList(m_root / "site", L"DownloadList.xml",
              R"(<nr><n n="Image"><a n="ImageName" v="sample.img"/><a n="ImageSize" v="1"/></n></nr>)");
    EXPECT_THROW(Download(), HRX);
    MakeSamplePackage(m_root / "site", m_package);
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
}

TEST_F(EngineTest, RefusesAnImageBeforeItsFragmentsAreFetched)
{
    const std::pair<const char*, const char*> cases[] = {
        {"letter", "1000000000000000000"}, // larger than any disk
        {".bashrc", "1"},
    };
    for (const auto& [name, size] : cases) {
        WriteFileText(m_target / name, "mine");
        OfferList(m_root / "site", L"DownloadList.xml",
                  std::string(R"(<nr><n n="Image"><a n="ImageHash" v="0"/><a n="ImageName" v=")") + name +
                      R"("/><a n="ImageSize" v=")" + size +
                      R"("/><n n="0" t="Fragment"><a n="Name" v="fragment-0001"/><a n="FilePos" v="0"/>)" +
                      R"(<a n="Size" v="1"/><a n="Hash" v="0"/></n></n></nr>)");
        EXPECT_NE(GetRefusal(), "") << name;
        EXPECT_EQ(FilesInTarget(), Names{name});
        EXPECT_EQ(ReadTarget(name), "mine");
        fs::remove(m_target / name);
    }
    EXPECT_EQ(m_site.CountRequests("*/fragment-*"), 0);
}

TEST_F(EngineTest, FetchesFragmentsWithAnyPlainName)
{
    m_package.fragmentPrefix = "a[1] #%20+ü";
    MakeSamplePackage(m_root / "site", m_package);
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
}

TEST_F(EngineTest, ThePackageListIsFetchedUntilItIsUsable)
{
    PackageListPreload preload;
    m_site.AddFault("/PackageList.xml", {Fault::Kind::Wrong, 1, 1});
    EXPECT_THROW(preload.Load(false), HRX);
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(preload.Load(false));
        EXPECT_EQ(preload.GetLists().at(0).at(0).GetMode(), DownloadMode::Appliance);
    }
    EXPECT_EQ(m_site.CountRequests("/PackageList.xml"), 2);
}

TEST_F(EngineTest, FilesOfWrittenFragmentsDoNotPileUpBetweenSaves)
{
    FailOnce();
    const std::wstring path = PathFromLocal((m_work / "DowloadProgress.xml").string());
    DownloadProgress progress([] {});
    progress.Open(path, Package::LoadXML(path));
    progress.Save();

    const fs::path files[] = {m_work / "first", m_work / "second"}; // more than a tenth of the fragments
    for (const fs::path& file : files) {
        WriteFileText(file, "written");
        progress.DeleteAfterSave(PathFromLocal(file.string()));
    }
    progress.SaveWhenDue();
    for (const fs::path& file : files)
        EXPECT_FALSE(fs::exists(file));
}

TEST_F(EngineTest, ATransferThatIsCutCostsNoOtherConnection)
{
    for (const char* const fragment : {"*/fragment-0004", "*/fragment-0008", "*/fragment-0012", "*/fragment-0016"})
        m_site.AddFault(fragment, {Fault::Kind::Short, 1000, 1});
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
    EXPECT_LE(m_site.CountConnections(), 8) << "four to begin with, and one for each cut";
}

TEST_F(EngineTest, SaysWhenANetworkSendsItsLoginPageInPlaceOfAFile)
{
    WriteFileText(m_root / "site/sample/fragment-0016", "<html>Hotel");
    {
        DownloadJob job(m_params);
        EXPECT_EQ(RunJob(job), DownloadOutcome::Failed);
        EXPECT_NE(job.GetErrorMessage().find(L"this network wants you to log in"), std::wstring::npos);
    }
    // It may also be a fragment of a new release, which the old list does not describe.
    EXPECT_EQ(Download(), DownloadOutcome::Failed);
    EXPECT_EQ(m_site.CountRequests("*/DownloadList.zip"), 2);
    DiscardDownload(m_params);

    WriteFileText(m_root / "site/PackageList.xml", "\n<!DOCTYPE HTML>\n<title>Hotel</title>");
    WriteFileText(m_root / "site/sample/DownloadList.zip", "<?xml version='1.0'?><HTML><body>Hotel");
    PackageListPreload preload;
    EXPECT_THROW(preload.Load(false), HRX);
    EXPECT_NE(GetRefusal().find("this network wants you to log in"), std::string::npos);
}

} // namespace
