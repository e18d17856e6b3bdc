// The wizard as its user works it.

#include "common/zri/app/message_boxes.h"
#include "platform/clock.h"
#include "platform/shell.h"
#include "platform/user/input.h"
#include "tests/support/argumentrecorder.h"
#include "tests/wizard/wizardfixture.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/wizard/progresspage.h"

#include <gmock/gmock.h>

#include <fstream>

namespace {

using namespace ZRILibrary;
using testing::HasSubstr;

TEST_F(Wizard, DownloadsAndOpensTheFolder)
{
    const std::string fileManager = m_folder / "dbus-send";
    MakeArgumentRecorder(fileManager);
    setenv("PATH", (m_folder.string() + ":" + getenv("PATH")).c_str(), 1);

    Download(m_target);
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_EQ(Text(L"progress_page/tool_title_virtual"), L"Virtual appliance downloaded successfully.");
    EXPECT_EQ(Text(L"progress_description"), L"Downloaded 4 MB.");
    EXPECT_EQ(Item(L"progress_bar")->get_width(), Item(L"progress_bkg")->get_width());
    EXPECT_FALSE(Shows(L"btn_stop"));
    Click(L"btn_open");
    EXPECT_THAT(TakeRecordedArguments(fileManager), HasSubstr("/wizard/target/sample.img]"));

    Click(L"btn_close");
    EXPECT_FALSE(Root().is_window());
    EXPECT_TRUE(IsOnlyImageLeft());
    EXPECT_EQ(CountLogged(L"find_item_by_path failed"), 0u);
}

TEST_F(Wizard, TellsWhenItCannotOpenTheFolder)
{
    Download(m_target);
    ASSERT_TRUE(Appears(L"btn_open"));
    const std::string searchPath = getenv("PATH");
    setenv("PATH", "/", 1);
    const auto openInVain = [&] {
        Click(L"btn_open");
        std::wstring message = Text(L"message_text");
        Press("Escape");
        return message;
    };
    const std::wstring image = WideFromUtf8((m_target / "sample.img").string());
    EXPECT_EQ(openInVain(), L"There is no program that opens this kind of file or address\r" + image);
    std::filesystem::remove_all(m_target);
    EXPECT_EQ(openInVain(), L"The file cannot be found\r" + image);
    setenv("PATH", searchPath.c_str(), 1);
}

TEST_F(Wizard, WorksByKeyboardAlone)
{
    Offer({{.guid = "{1}", .type = "Setup", .folder = "other", .imageName = "other.img"}, {.type = "Setup"}});
    for (const char* key : {"Tab", "Return"})
        Press(key);
    ASSERT_TRUE(Appears(L"btn_download"));
    for (const char* key : {"Return", "Tab", "Down", "Space", "Tab"})
        Press(key);
    Type(WideFromUtf8(m_target.string()));
    Press("Return");
    EXPECT_TRUE(Shows(L"settings_page"));
    for (const char* key : {"Tab", "Tab", "Tab", "Return"})
        Press(key);
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(Wizard, ReturnDoesNotClickAnItemOfAHiddenPanel)
{
    SignalSpy<> clicks(Item(L"on_premises_panel").get(), L"onclick");
    Press("Tab");
    Root().set_item_visible_by_path(L"select_panel", false);
    Press("Return");
    EXPECT_EQ(clicks.count, 0);
}

TEST_F(Wizard, PausesAndResumes)
{
    DownloadMost();
    Click(L"btn_pause");
    ASSERT_TRUE(Appears(L"btn_resume"));
    EXPECT_EQ(Text(L"progress_description"), L"Process is paused. Downloaded 3 MB of 4 MB.");
    EXPECT_FALSE(Shows(L"btn_stop"));
    m_site.ClearFaults();
    Click(L"btn_resume");
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(Wizard, ADoubleClickCountsAsOneClick)
{
    std::vector<SamplePackage> packages(9);
    for (size_t i = 0; i < packages.size(); ++i)
        packages[i] = {.guid = "p" + std::to_string(i), .type = i == 0 ? "Appliance" : "Setup"};
    MakePackageList(m_folder / "site", packages);
    const auto doubleClickAround = [&](POINT point, const wchar_t* shownInBetween) {
        Click(point);
        EXPECT_TRUE(Appears(shownInBetween));
        User::CurrentInput()->lastClick.time = GetTickCount(); // however long that took
        MouseDown(point);
        MouseUp(point);
    };

    const POINT panel = Middle(L"on_premises_panel");
    doubleClickAround({panel.x, panel.y + 20}, L"btn_download"); // the second package appears there
    EXPECT_TRUE(Item(L"p1")->is_checked());

    // The scroll bar still takes both clicks.
    const RECT list = Place(L"packages_radiobuttons");
    const POINT arrow{list.right - 6, list.bottom - 6};
    Click(arrow);
    const LONG step = list.top - Place(L"p1").top;
    DoubleClick(arrow);
    EXPECT_GT(step, 0);
    EXPECT_EQ(list.top - Place(L"p1").top, 3 * step);

    Click(L"settings_page/btn_back");
    DownloadMost();
    doubleClickAround(Middle(L"btn_pause"), L"btn_resume");
    EXPECT_TRUE(Shows(L"btn_resume"));
}

TEST_F(Wizard, StopsOnlyWithConsent)
{
    DownloadMost();
    ClickAndAnswer(L"btn_stop", No);
    EXPECT_TRUE(Shows(L"btn_pause"));
    EXPECT_TRUE(FindPausedDownload());
    ClickAndAnswer(L"btn_stop", Yes);
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_TRUE(IsNothingLeft());

    m_site.AddFault("*/DownloadList.zip", Stall);
    Click(L"btn_download");
    EXPECT_EQ(Text(L"percent"), L"0%");
    EXPECT_TRUE(Item(L"btn_pause")->is_enabled());
}

TEST_F(Wizard, KeepsAnImageThatIsFinishedWhileAQuestionIsOpen)
{
    SetTransferTimeout(std::chrono::seconds(2)); // the stalled fragment is requested again
    for (const auto& [button, answer] : {std::pair{L"btn_stop", Yes}, {L"btn_close", No}}) {
        DownloadMost();
        const auto answerLate = [&, reply = answer] {
            m_site.ClearFaults();
            EXPECT_TRUE(RunUntil([&] { return IsOnlyImageLeft(); }));
            Click(reply);
        };
        EXPECT_TRUE(WithQuestion([&, name = button] { Click(name); }, answerLate));
        EXPECT_TRUE(IsOnlyImageLeft());
        EXPECT_TRUE(answer == No ? IsClosed() : Appears(L"btn_open"));
        std::filesystem::remove(m_target / "sample.img");
        Launch();
    }
}

TEST_F(Wizard, ClosesAsTheUserAnswers)
{
    DownloadMost();
    EXPECT_TRUE(WithQuestion([&] { Click(L"btn_close"); }, [&] { Press("Escape"); }));
    ASSERT_TRUE(Root().is_window());

    const HWND window = Root().get_hwnd();
    ShowWindow(window, SW_MINIMIZE);
    const auto lookAndCancel = [&] {
        EXPECT_FALSE(IsIconic(window));
        Press("Escape");
    };
    EXPECT_TRUE(WithQuestion([&] { SendMessageW(window, WM_CLOSE, 0, 0); }, lookAndCancel));
    ClickAndAnswer(L"btn_close", Yes);
    EXPECT_TRUE(IsClosed());

    Launch();
    ASSERT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
    EXPECT_TRUE(Shows(L"progress_page/tool_title_virtual"));
    ClickAndAnswer(L"btn_close", No);
    EXPECT_TRUE(IsClosed());
    EXPECT_TRUE(IsNothingLeft());
}

TEST_F(Wizard, ACloseRequestClosesOnlyTheMessageBoxInFront)
{
    DownloadAndFail();
    const auto requestClose = [&] {
        PostMessageW(Root().get_hwnd(), WM_CLOSE, 0, 0); // as the desktop does
        RunPending();
    };
    Root().message_box(L"No browser", MessageBoxError);
    requestClose();
    EXPECT_FALSE(Root().is_popup_visible());
    EXPECT_TRUE(WithQuestion(requestClose, requestClose));
    EXPECT_TRUE(Shows(L"btn_retry"));
    EXPECT_TRUE(FindPausedDownload());
}

TEST_F(Wizard, AQuestionKeepsTheKeyboardWhenTheDownloadFails)
{
    DownloadMost();
    const auto failAndCancel = [&] {
        const HWND focus = GetFocus();
        ControlAt<CProgressPage>(L"progress_page").UpdateData({DownloadState::Downloading, 1, 0, true, L"Failed"});
        EXPECT_EQ(GetFocus(), focus);
        Click(No);
    };
    EXPECT_TRUE(WithQuestion([&] { Click(L"btn_stop"); }, failAndCancel));
}

TEST_F(Wizard, RetriesAfterAFailure)
{
    DownloadAndFail();
    EXPECT_THAT(Text(L"progress_page/error_description"), testing::StartsWith(L"Error 503: "));
    EXPECT_FALSE(Shows(L"error_resolution")); // the network works

    m_site.ClearFaults();
    m_site.AddFault(LastFragment, {Fault::Kind::Reset, 50});
    Click(L"btn_retry");
    EXPECT_TRUE(Appears(L"error_resolution"));

    m_site.ClearFaults();
    Click(L"btn_retry");
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_FALSE(Shows(L"progress_page/error_panel"));
    EXPECT_TRUE(IsOnlyImageLeft());
}

TEST_F(Wizard, OnlyTheUserGivesUpAFailedDownload)
{
    DownloadAndFail();
    Launch(); // the window is destroyed without being closed
    ASSERT_TRUE(Appears(L"btn_retry"));
    ClickAndAnswer(L"progress_page/btn_back", No);
    EXPECT_TRUE(WithQuestion([&] { Click(L"btn_close"); }, [&] { Press("Escape"); }));
    EXPECT_TRUE(Shows(L"btn_retry"));
    ClickAndAnswer(L"btn_close", Yes);
    EXPECT_TRUE(IsClosed());
    EXPECT_TRUE(FindPausedDownload());

    Launch();
    ASSERT_TRUE(Appears(L"btn_retry"));
    ClickAndAnswer(L"progress_page/btn_back", Yes);
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_TRUE(IsNothingLeft());

    Click(L"btn_download");
    ASSERT_TRUE(Appears(L"btn_retry"));
    ClickAndAnswer(L"btn_close", No);
    EXPECT_TRUE(IsClosed());
    EXPECT_TRUE(IsNothingLeft());
}

TEST_F(Wizard, AsksNothingWhenNothingHasArrived)
{
    m_site.AddFault("*/DownloadList.zip", {Fault::Kind::Status, 404});
    Download(m_target);
    ASSERT_TRUE(Appears(L"btn_retry"));
    Click(L"progress_page/btn_back");
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_TRUE(IsNothingLeft());
    Click(L"btn_download");
    ASSERT_TRUE(Appears(L"btn_retry"));
    Click(L"btn_close");
    EXPECT_TRUE(IsClosed());
    EXPECT_TRUE(IsNothingLeft());

    // The user wanted to resume this one later, and has not said otherwise.
    m_site.ClearFaults();
    m_site.AddFault("*/DownloadList.zip", Stall);
    Launch();
    Download(m_target);
    ClickAndAnswer(L"btn_close", Yes);
    EXPECT_TRUE(IsClosed());
    m_site.ClearFaults();
    m_site.AddFault("*/DownloadList.zip", {Fault::Kind::Status, 404});
    Launch();
    ASSERT_TRUE(Appears(L"btn_retry"));
    Click(L"btn_close");
    EXPECT_TRUE(IsClosed());
    EXPECT_TRUE(FindPausedDownload());
}

TEST_F(Wizard, ResumesWhenTheDiskIsBack)
{
    const std::filesystem::path away = m_folder / "away";
    DownloadMost();
    Click(L"btn_pause");
    ASSERT_TRUE(Appears(L"btn_resume"));
    std::filesystem::rename(m_target, away);
    Click(L"btn_resume");
    ASSERT_TRUE(Appears(L"btn_retry"));

    // What cannot be removed is not forgotten.
    CloseNextError();
    ClickAndAnswer(L"progress_page/btn_back", Yes);
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_THAT(m_error, HasSubstr(WideFromUtf8(m_target.string())));

    // Neither is it by another download, in a folder that does not exist.
    TypeFolder(m_folder / "mistyped");
    Click(L"btn_download");
    ASSERT_TRUE(Appears(L"progress_page/btn_back"));
    Click(L"progress_page/btn_back");
    ASSERT_TRUE(Appears(L"btn_download"));

    m_error.clear();
    CloseNextError();
    Launch();
    EXPECT_TRUE(RunUntil([&] { return !m_error.empty(); }));
    EXPECT_THAT(m_error, HasSubstr(WideFromUtf8(m_target.string())));

    std::filesystem::rename(away, m_target);
    Launch();
    ASSERT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
    Click(L"btn_pause");
    ASSERT_TRUE(Appears(L"btn_resume"));
    std::filesystem::rename(m_target, away);
    Click(L"btn_resume");
    ASSERT_TRUE(Appears(L"btn_retry"));
    std::filesystem::rename(away, m_target);
    m_site.ClearFaults();
    Click(L"btn_retry");
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_TRUE(IsOnlyImageLeft());
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
}

TEST_F(Wizard, TellsWhenItCannotResumeLater)
{
    for (const char* name : {"velnora", "autostart"}) {
        const std::filesystem::path settings = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / name;
        DownloadMost();
        std::filesystem::rename(settings, m_folder / "settings");
        std::ofstream(settings) << "no folder";
        m_error.clear();
        CloseNextError();
        ClickAndAnswer(L"btn_close", Yes);
        EXPECT_TRUE(IsClosed());
        EXPECT_THAT(m_error, HasSubstr(L"choose the same package and folder again")) << name;

        std::filesystem::remove(settings);
        std::filesystem::rename(m_folder / "settings", settings);
        Launch();
        ASSERT_TRUE(Appears(L"btn_stop"));
        ClickAndAnswer(L"btn_stop", Yes);
        ASSERT_TRUE(Appears(L"btn_download"));
        Launch();
    }
}

TEST_F(Wizard, TellsWhenItCannotSeeWhatWasLeft)
{
    const std::filesystem::path settings = std::filesystem::path(getenv("XDG_CONFIG_HOME")) / "velnora/registry.ini";
    DownloadMost();
    Close();
    std::filesystem::rename(settings, m_folder / "settings");
    std::filesystem::create_directory(settings);
    CloseNextError();
    Launch();
    EXPECT_TRUE(RunUntil([&] { return !m_error.empty(); }));
    EXPECT_THAT(m_error, HasSubstr(settings.wstring()));
    EXPECT_THAT(m_error, HasSubstr(L"choose its package and folder"));
    EXPECT_TRUE(Shows(L"virtual_panel"));

    std::filesystem::remove(settings);
    std::filesystem::rename(m_folder / "settings", settings);
    Launch();
    EXPECT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
}

TEST_F(Wizard, ShowsAFailingListAndTriesAgain)
{
    m_site.AddFault("/PackageList.xml", {Fault::Kind::Status, 404});
    OpenSettings();
    EXPECT_TRUE(Shows(L"settings_page/on_error_link_download_from_site_virtual"));
    EXPECT_THAT(Item(L"settings_page/URL")->customdata, HasSubstr(L"/download/download.php"));
    EXPECT_FALSE(Shows(L"btn_download"));
    m_site.ClearFaults();
    Click(L"settings_page/btn_back");
    OpenSettings();
    EXPECT_TRUE(Shows(L"single_package_text"));
    EXPECT_FALSE(Shows(L"settings_page/error_panel"));
}

TEST_F(Wizard, AsksForAFolderAndExplainsAnUnusableOne)
{
    Download("  ");
    EXPECT_EQ(Text(L"folder_valid"), L"* Required");
    EXPECT_EQ(GetFocus(), Item(L"edit")->hwnd);

    for (const std::string folder : {m_folder / "missing", m_folder / "site/PackageList.xml"}) {
        TypeFolder(folder);
        Click(L"btn_download");
        ASSERT_TRUE(Appears(L"progress_page/btn_back"));
        EXPECT_THAT(Text(L"progress_page/error_description"), HasSubstr(WideFromUtf8(folder)));
        EXPECT_FALSE(Shows(L"btn_retry"));
        Click(L"progress_page/btn_back");
        ASSERT_TRUE(Appears(L"btn_download"));
        EXPECT_EQ(Text(L"edit"), WideFromUtf8(folder));
    }

    // Another kind of package goes to the same folder.
    TypeFolder(" ~/Downloads ");
    Click(L"settings_page/btn_back");
    OpenSettings();
    Click(L"btn_download");
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_TRUE(std::filesystem::remove(GetHomeFolder() + "/Downloads/sample.img"));
}

TEST_F(Wizard, ResumesInARelativeFolderWithAnOddName)
{
    const std::string name = "a \"b\" \\ %TEMP% $HOME <&> *? \u00FC\u65E5.";
    std::filesystem::create_directory(m_target / name);
    const std::filesystem::path current = std::filesystem::current_path();
    std::filesystem::current_path(m_target);
    m_site.AddFault(LastFragment, Stall);
    Download(name);
    EXPECT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
    Close();

    std::filesystem::current_path(current);
    m_site.ClearFaults();
    Launch();
    ASSERT_TRUE(Appears(L"btn_open"));
    EXPECT_TRUE(std::filesystem::exists(m_target / name / "sample.img"));
    EXPECT_EQ(m_site.CountRequests("*/fragment-0001"), 1);
}

TEST_F(Wizard, ScrollsALongListAndRemembersTheChoice)
{
    std::vector<SamplePackage> packages(50);
    for (size_t i = 0; i < packages.size(); ++i)
        packages[i] = {.guid = "p" + std::to_string(i), .folder = std::to_string(i), .title = std::string(300, 'w')};
    MakePackageList(m_folder / "site", packages);
    OpenSettings();
    const RECT list = Place(L"packages_radiobuttons");
    EXPECT_EQ(list.bottom - list.top, 150);
    EXPECT_LE(Place(L"p0/text").right, list.right);
    TurnWheel(Middle(L"packages_radiobuttons"), 200);
    Click(L"p49");
    Click(L"btn_download");
    ASSERT_TRUE(Appears(L"progress_page/btn_back"));
    EXPECT_GT(m_site.CountRequests("/49/DownloadList.zip"), 0);

    Click(L"progress_page/btn_back");
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_TRUE(Item(L"p49")->is_checked());
    EXPECT_TRUE(PtInRect(&list, Middle(L"p49")));

    Click(L"settings_page/btn_back");
    packages.resize(2);
    for (SamplePackage& package : packages)
        package.type = "Setup";
    MakePackageList(std::filesystem::temp_directory_path(), packages); // the fetched copy is read again
    Click(L"on_premises_panel");
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_EQ(Place(L"p0").top, list.top);
}

TEST_F(Wizard, RemembersThePackageOfAResumedDownload)
{
    Offer({{.guid = "first", .folder = "other", .imageName = "other.img"}, {.guid = "second"}});
    m_site.AddFault(LastFragment, Stall);
    OpenSettings();
    Click(L"second");
    Click(L"settings_page/btn_back");
    OpenSettings();
    TypeFolder(m_target);
    Click(L"btn_download");
    ASSERT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));

    Launch();
    ASSERT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
    ClickAndAnswer(L"btn_stop", Yes);
    ASSERT_TRUE(Appears(L"btn_download"));
    EXPECT_TRUE(Item(L"second")->is_checked());
}

TEST_F(Wizard, KeepsThePercentageReadableAndTheErrorInItsPlace)
{
    DownloadMost();
    auto& page = ControlAt<CProgressPage>(L"progress_page");
    constexpr uint64_t Gibibyte = 1 << 30;
    for (const auto& [percent, color] : {std::pair{0, RGB(0, 0, 0)}, {50, RGB(0, 0, 0)}, {54, RGB(255, 255, 255)}}) {
        page.UpdateData({DownloadState::Downloading, 100 * Gibibyte, percent * Gibibyte, false, {}});
        EXPECT_EQ(Item(L"percent")->props.color, color) << percent;
    }
    EXPECT_EQ(Text(L"progress_description"), L"Downloading 55296 MB of 102400 MB...");

    for (const size_t length : {10, 5000, 10}) {
        page.UpdateData({DownloadState::Downloading, 1, 0, true, std::wstring(length, L'x')});
        EXPECT_LE(Place(L"progress_page/error_description").right, Place(L"progress").right);
        EXPECT_LE(Place(L"progress_page/error_panel/URL").bottom, Place(L"btn_retry").top);
    }
}

} // namespace
