#include "tests/program/programfixture.h"

#include "common/datacompressor/ziparchive.h"
#include "common/datalayer/nodefiles.h"
#include "platform/files.h"
#include "platform/namedmutex.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/wizardentry.h"

#include <sys/mount.h>

#include <fstream>
#include <random>
#include <thread>

namespace fs = std::filesystem;
using testing::Test;

namespace {

constexpr char UnknownGuid[] = "{00000000-0000-0000-0000-000000000001}";

bool Contains(const std::string& text, const std::string& part)
{
    return text.find(part) != std::string::npos;
}

void Replace(std::string& text, const std::string& find, const std::string& replacement)
{
    for (size_t at = 0; (at = text.find(find, at)) != std::string::npos; at += replacement.size())
        text.replace(at, find.size(), replacement);
}

} // namespace

TEST_F(ProgramTest, DownloadsAPackageAndPrintsEachStep)
{
    Offer({{}});
    const ProgramResult result = Download();
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.errors, "");
    ExpectImage(m_packages[0]);
    EXPECT_EQ(std::distance(fs::directory_iterator(m_target), {}), 1);

    std::string output = result.output;
    Replace(output, m_site->GetAddress(), "SITE/");
    Replace(output, m_root.string(), "ROOT");
    Replace(output, ".\n\tDownloaded", "\n\tDownloaded"); // a dot for each poll that saw progress
    EXPECT_EQ(output, "\n"
                      "PackageGUID:\t{6F1C7F0A-3B0E-4E53-9B52-0D1F8C2A7E11}\n"
                      "DownloadPath:\tROOT/target\n"
                      "\nEntering Download\n"
                      "\nEntering ProcessPreload\n"
                      "\tURL:\tSITE/PackageList.xml\n"
                      "\tTemp folder for list:\tROOT/temp/\n"
                      "\tGUID to find:\t{6F1C7F0A-3B0E-4E53-9B52-0D1F8C2A7E11}\n"
                      "\tList node type to find:\tPackageList\n"
                      "\tLocation found:\t/sample/DownloadList.zip\n"
                      "\tDownload folder:\tROOT/target\n"
                      "Exiting ProcessPreload\n"
                      "\nEntering ProcessDownload\n"
                      "\tImage size:\t4194304\n"
                      "\t\n"
                      "\tDownloaded file checking:\t4194304\n"
                      "\tDownloaded ImageName:\tsample.img\n"
                      "Exiting ProcessDownload\n"
                      "\nExiting Download\n");
}

TEST_F(ProgramTest, EveryFailureEndsInOneLineThatSaysWhy)
{
    struct Case {
        const char* name;
        std::string guid;
        std::string folder;
        const char* faultyPath;
        Fault fault;
        const char* error;
    };
    SamplePackage package;
    const std::string guid = package.guid;
    const Case cases[] = {
        {"unknown package", UnknownGuid, "target", "", {}, "ERROR Package not found: "},
        {"no GUID", "a\x1b[1m", "target", "", {}, "ERROR A value that was passed to the operation is not valid"},
        {"no such folder", guid, "target/missing/deeper", "", {}, "ERROR The folder cannot be found: /"},
        {"image cannot be made", guid, "taken", "", {}, "ERROR Access is denied. "},
        {"no package list", guid, "target", "/PackageList.xml", {Fault::Kind::Status, 404}, "ERROR Error 404: "},
        {"broken package list", guid, "target", "/PackageList.xml", {Fault::Kind::Wrong, 1}, "ERROR "},
        {"no download list", guid, "target", "*/DownloadList.zip", {Fault::Kind::Status, 500}, "ERROR Error 500: "},
        {"broken download list", guid, "target", "*/DownloadList.zip", {Fault::Kind::Wrong, 100}, "ERROR "},
        {"missing fragment", guid, "target", "*/fragment-0002", {Fault::Kind::Status, 404}, "ERROR Error 404: "},
        {"wrong fragment", guid, "target", "*/fragment-0002", {Fault::Kind::Wrong, 5}, "ERROR Error "},
    };
    Offer({package});
    fs::create_directories(m_root / "taken/sample.img");
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        m_site->ClearFaults();
        if (*c.faultyPath)
            m_site->AddFault(c.faultyPath, c.fault);
        const ProgramResult result = Download(c.guid, m_root / c.folder);
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_TRUE(result.errors.starts_with(c.error)) << result.errors;
        EXPECT_EQ(std::count(result.errors.begin(), result.errors.end(), '\n'), 1) << result.errors;
        EXPECT_FALSE(Contains(result.errors + result.output, "\x1b")) << "a code for the terminal";
        EXPECT_TRUE(result.output.ends_with('\n')) << "on a terminal the error must begin a line";
    }
    // The files left by a failed run do not hinder the next run.
    m_site->ClearFaults();
    EXPECT_EQ(Download().exitCode, 0);
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, SurvivesFaultsThatPass)
{
    Offer({{}});
    m_site->AddFault("/PackageList.xml", {Fault::Kind::Reset, 10, 2});
    m_site->AddFault("*/DownloadList.zip", {Fault::Kind::Reset, 10, 2});
    m_site->AddFault("*/fragment-0001", {Fault::Kind::Short, 1000, 3});
    m_site->AddFault("*/fragment-0002", {Fault::Kind::Wrong, 77, 2});
    m_site->AddFault("*/fragment-0003", {Fault::Kind::Status, 503, 5});
    m_environment.push_back("GS_WebConfig_ThreadCount=256"); // its low byte is 0, and one worker runs all the same
    const ProgramResult result = Download();
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, SaysWhyASecureAddressFailsAndKeepsItsSecrets)
{
    Offer({{}});
    m_environment.push_back("ASAN_OPTIONS=detect_leaks=0"); // OpenSSL keeps what it has for each thread
    const SampleSite untrusted({m_root / "site", 0, true});
    const std::string server = m_site->GetAddress().substr(7);
    const std::pair<std::string, const char*> cases[] = {
        {"https://" + server, "A secure connection (https) to the site cannot be made"},
        {untrusted.GetAddress(), "its certificate is not trusted"},
        {"http://user:secret@" + server, "The address has a user name or a password in it"},
        {"http://user:sec/secret@" + server, "The address has a user name or a password in it"},
    };
    for (const auto& [address, error] : cases) {
        m_environment[0] = "GS_WebConfig_BaseURL=" + address;
        const ProgramResult result = Download();
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_TRUE(Contains(result.errors, error)) << result.errors;
        EXPECT_FALSE(Contains(result.output + result.errors, "secret"));
    }
    EXPECT_EQ(m_site->CountRequests("*"), 0);

    std::string log;
    ASSERT_TRUE(ReadWholeFile(PathFromLocal((m_root / "temp/DownloadManager.log").string()).c_str(), log));
    std::erase(log, '\0'); // UTF-16
    EXPECT_TRUE(Contains(log, "***@"));
    EXPECT_FALSE(Contains(log, "secret"));
}

TEST_F(ProgramTest, SettingsThatCannotBeReadDoNotLeadToTheDefaultSite)
{
    const fs::path program = m_root / "copy";
    fs::copy_file(DOWNLOAD_MANAGER, program);
    fs::create_symlink("nowhere", m_root / "copy.ini");
    m_environment.erase(m_environment.begin()); // the address of the site
    const ProgramResult result = ProgramRun({"copy", "-g", "{1}"}, m_environment, m_root, program).Wait();
    EXPECT_EQ(result.exitCode, 255);
    EXPECT_TRUE(Contains(result.errors, "/copy.ini\n")) << result.errors;
}

TEST_F(ProgramTest, ShowsItsUsageWhenAskedAndAfterAMistake)
{
    const auto run = [&](const std::string& argument) {
        return ProgramRun({"DownloadManager", argument}, m_environment, m_root).Wait();
    };
    const ProgramResult help = run("-?");
    EXPECT_EQ(help.exitCode, 255);
    EXPECT_EQ(help.output, "\nPackageGUID:\t\nDownloadPath:\t\n\n"
                           "Usage: \nDownloadManager.exe -g PackageGUID -p DownloadPath\n\n");
    for (const char* const wrong : {"folder", "-x"}) {
        const ProgramResult result = run(wrong);
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_EQ(result.output, "");
        EXPECT_TRUE(result.errors.starts_with("ERROR ") && Contains(result.errors, "Usage:")) << result.errors;
    }
}

TEST_F(ProgramTest, DoesNotDownloadTwiceAtATime)
{
    Offer({{}});
    m_site->AddFault("*/fragment-0001", {Fault::Kind::Stall, 0});
    const auto first = Start(m_packages[0].guid, m_target);
    while (first->IsRunning() && m_site->CountRequests("*/fragment-0001") == 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));

    const ProgramResult second =
        ProgramRun({"DownloadManager", "-g", m_packages[0].guid}, m_environment, m_root).Wait();
    EXPECT_EQ(second.exitCode, 255);
    EXPECT_TRUE(second.errors.starts_with("ERROR The program is already running.")) << second.errors;
    EXPECT_EQ(ProgramRun({"DownloadManager"}, m_environment, m_root).Wait().exitCode, 0);
}

TEST_F(ProgramTest, WaitsForAnInstanceThatHasLostItsWindowAndIsEnding)
{
    Offer({{}});
    std::unique_ptr<HandleObject> ending(CreateMutexW(InstanceName));
    const auto next = Start(m_packages[0].guid, m_target);
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    ending.reset();
    EXPECT_EQ(next->Wait().exitCode, 0);
}

TEST_F(ProgramTest, GoesOnAfterEveryKillWithoutFetchingWhatIsWritten)
{
    Offer({{.imageSize = 24 << 20, .fragmentSize = 512 << 10}});
    m_site->AddFault("*/fragment-*", {Fault::Kind::Slow, 8 << 20});
    std::mt19937 random(7);
    int kills = 0;
    for (bool running = true; running;) {
        const std::vector<std::string> written = WrittenFragments();
        std::vector<int> requests;
        for (const std::string& name : written)
            requests.push_back(m_site->CountRequests("*/" + name));

        const auto run = Start(m_packages[0].guid, m_target);
        // The time grows, because a busy machine may need longer to make progress.
        const std::chrono::milliseconds life(random() % (400 + 4 * unsigned(kills * kills)));
        const auto end = std::chrono::steady_clock::now() + life;
        while (run->IsRunning() && std::chrono::steady_clock::now() < end)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        running = run->IsRunning();
        run->Kill();
        if (!running) {
            EXPECT_EQ(run->Wait().exitCode, 0);
        }
        kills += running;
        ASSERT_LT(kills, 1000);
        for (size_t i = 0; i < written.size(); ++i)
            EXPECT_EQ(m_site->CountRequests("*/" + written[i]), requests[i]) << written[i];
    }
    EXPECT_GT(kills, 3);
    constexpr int Workers = 3;
    EXPECT_LE(m_site->CountRequests("*/fragment-*"), 48 + kills * Workers); // only fragments that were in transit
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, AnotherPackageInTheSameFolderIsNotMistakenForTheFirst)
{
    Offer({{},
           {.guid = "{6F1C7F0A-3B0E-4E53-9B52-0D1F8C2A7E12}",
            .type = "Setup",
            .folder = "other",
            .imageName = "other.img",
            .seed = 2}});
    m_site->AddFault("/sample/fragment-0003", {Fault::Kind::Status, 404});
    EXPECT_EQ(Download(m_packages[0].guid, m_target).exitCode, 255);
    EXPECT_EQ(Download(m_packages[1].guid, m_target).exitCode, 0);
    ExpectImage(m_packages[1]);
    m_site->ClearFaults();
    EXPECT_EQ(Download(m_packages[0].guid, m_target).exitCode, 0);
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, ANewVersionOfThePackageIsNoticedAfterAFailure)
{
    Offer({{.seed = 1}});
    m_site->AddFault("*/fragment-0004", {Fault::Kind::Status, 404});
    EXPECT_EQ(Download().exitCode, 255);
    Offer({{.seed = 2}});
    m_site->ClearFaults();
    const ProgramResult result = Download();
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, WrittenFragmentsSurviveANewList)
{
    Offer({{.leadingZeros = 8192}});
    m_environment.push_back("GS_WebConfig_ThreadCount=1");
    m_site->AddFault("*/fragment-0004", {Fault::Kind::Status, 410});
    EXPECT_EQ(Download().exitCode, 255);
    m_site->ClearFaults();
    Offer({{.imageSize = 5 << 20, .leadingZeros = 8192}}); // begins with the same four fragments
    EXPECT_EQ(Download().exitCode, 0);
    ExpectImage(m_packages[0]);
    EXPECT_EQ(m_site->CountRequests("*/DownloadList.zip"), 2);
    EXPECT_EQ(m_site->CountRequests("*/fragment-000[123]"), 3);
}

TEST_F(ProgramTest, TakesFoldersAsTheSystemDoes)
{
    Offer({{}});
    fs::create_directory(m_target / "below");
    fs::create_directory_symlink(m_target / "below", m_root / "link");
    for (const std::string& folder : {"/" + m_target.string(), (m_root / "link/..").string()}) {
        SCOPED_TRACE(folder);
        EXPECT_EQ(Download(m_packages[0].guid, folder).exitCode, 0);
        ExpectImage(m_packages[0]);
        fs::remove(m_target / "sample.img");
    }
}

TEST_F(ProgramTest, AnImageThatWentBadIsNeverCalledGoodAndMended)
{
    Offer({{.leadingZeros = 8192}});
    m_environment.push_back("GS_WebConfig_ThreadCount=1"); // the last fragment stalls when the others are written
    m_site->AddFault("*/fragment-0004", {Fault::Kind::Stall, 1000});
    const auto interrupted = Start(m_packages[0].guid, m_target);
    while (interrupted->IsRunning() && WrittenFragments().size() < 3)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    interrupted->Kill();
    std::fstream(m_target / "sample.img", std::ios::in | std::ios::out).write("bad", 3);

    m_site->ClearFaults();
    const ProgramResult result = Download();
    EXPECT_EQ(result.exitCode, 255);
    EXPECT_TRUE(Contains(result.errors, "checksum")) << result.errors;
    EXPECT_EQ(Download().exitCode, 0);
    ExpectImage(m_packages[0]);
    EXPECT_EQ(m_site->CountRequests("*/fragment-0001"), 2);
    EXPECT_EQ(m_site->CountRequests("*/fragment-0002"), 1);
}

TEST_F(ProgramTest, ADeletedImageIsNoticedAndMadeAgain)
{
    Offer({{}});
    m_environment.push_back("GS_WebConfig_ThreadCount=1");
    m_site->AddFault("*/fragment-0004", {Fault::Kind::Slow, 2 << 20});
    const auto run = Start(m_packages[0].guid, m_target);
    while (run->IsRunning() && m_site->CountRequests("*/fragment-0004") == 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    fs::remove(m_target / "sample.img");
    const ProgramResult result = run->Wait();
    EXPECT_EQ(result.exitCode, 255);
    EXPECT_TRUE(Contains(result.errors, "cannot be found: " + (m_target / "sample.img").string())) << result.errors;

    EXPECT_EQ(Download().exitCode, 0);
    ExpectImage(m_packages[0]);
}

TEST_F(ProgramTest, AFullDiskEndsTheRunAndNotTheDownload)
{
    Offer({{.imageSize = 16 << 20}});
    const fs::path disk = m_root / "disk";
    fs::create_directory(disk);
    if (mount("tmpfs", disk.c_str(), "tmpfs", 0, "size=24m") != 0)
        GTEST_SKIP() << "needs the right to mount a small disk";
    std::ofstream(disk / "filler") << std::string(10 << 20, 'x');

    const ProgramResult full = Download(m_packages[0].guid, disk);
    std::ofstream(disk / "filler") << std::string(24 << 20, 'x');
    const std::string folderForLists = std::exchange(m_environment[1], "TMPDIR=" + disk.string());
    const ProgramResult noRoomForList = Download();
    m_environment[1] = folderForLists;
    fs::remove(disk / "filler");
    const ProgramResult again = Download(m_packages[0].guid, disk);
    const bool complete = fs::exists(disk / "sample.img") && !fs::exists(disk / "VelnoraDownloader");
    umount(disk.c_str());

    EXPECT_EQ(full.exitCode, 255);
    EXPECT_TRUE(Contains(full.errors, "disk")) << full.errors;
    EXPECT_TRUE(Contains(noRoomForList.errors, "disk is full")) << noRoomForList.errors;
    EXPECT_TRUE(Contains(noRoomForList.errors, disk.string())) << noRoomForList.errors;
    EXPECT_EQ(again.exitCode, 0) << again.errors;
    EXPECT_TRUE(complete);
}

TEST_F(ProgramTest, NoNameFromTheNetworkLeavesTheFolder)
{
    struct Case {
        const wchar_t* image;
        const wchar_t* fragment;
        const char* entry;
    };
    const Case cases[] = {
        {L"../evil", L"fragment-0001", "DownloadList.xml"},
        {L"..\\evil", L"fragment-0001", "DownloadList.xml"},
        {L"sample.img", L"../../evil", "DownloadList.xml"},
        {L"sample.img", L"..%2Fevil", "DownloadList.xml"},
        {L"sample.img", L"fragment-0001", "../../evil"},
        {L"sample.img", L"fragment-0001", "..\\..\\evil"},
        {L"sample.img", L"DowloadProgress.xml", "DownloadList.xml"},
    };
    Offer({{.imageSize = 1 << 20}});
    const fs::path archive = m_root / "site/sample/DownloadList.zip";
    for (const Case& c : cases) {
        SCOPED_TRACE(Utf8FromWide(c.image) + " " + Utf8FromWide(c.fragment) + " " + c.entry);
        HVNodePtr list = make_node(L"List");
        list.SetStringAttribute(L"ImageName", c.image);
        list.SetULongLongAttribute(L"ImageSize", 1 << 20);
        list.SetStringAttribute(L"ImageHash", L"00000000000000000000000000000000");
        HVNodePtr fragment = make_node(L"1", L"Fragment");
        fragment.SetStringAttribute(L"Name", c.fragment);
        fragment.SetStringAttribute(L"Hash", L"00000000000000000000000000000000");
        fragment.SetULongLongAttribute(L"Size", 1 << 20);
        fragment.SetULongLongAttribute(L"FilePos", 0);
        list.AddChild(fragment);
        const fs::path file = m_root / "temp/list.xml";
        SaveNodesToFile(PathFromLocal(file.string()), {&list, 1});
        std::string text;
        ASSERT_TRUE(ReadWholeFile(PathFromLocal(file.string()).c_str(), text));
        fs::remove(archive);
        {
            DataCompressor::ZipArchive zip(PathFromLocal(archive.string()).c_str());
            zip.CreateEntry(WideFromUtf8(c.entry).c_str());
            zip.Write(text.data(), uint32_t(text.size()));
        }
        fs::remove_all(m_target);
        fs::create_directory(m_target);
        const ProgramResult result = Download();
        EXPECT_EQ(result.exitCode, 255);
        EXPECT_TRUE(result.errors.starts_with("ERROR ")) << result.errors;
        for (const auto& entry : fs::recursive_directory_iterator(m_root))
            EXPECT_EQ(entry.path().filename().string().find("evil"), std::string::npos) << entry.path();
    }
}
