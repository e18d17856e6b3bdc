// The wizard with an impatient user and an unreliable site: nothing is lost, and nothing hangs.

#include "tests/wizard/wizardfixture.h"

#include <fstream>
#include <random>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr char PackageList[] = "/PackageList.xml";
constexpr char DownloadList[] = "*/DownloadList.zip";

// "--gtest_repeat=N --gtest_shuffle" tries other sequences.
class RandomUser : public Wizard {
protected:
    RandomUser()
    {
        Offer({{.imageSize = FragmentCount * FragmentSize}});
        for (int number = 1; number <= FragmentCount; ++number)
            m_image += Read(m_folder / ("site/sample/fragment-000" + std::to_string(number)));
    }

    void Act()
    {
        if (OneIn(3))
            ChangeSite();
        const std::wstring button = ChooseButton();
        SCOPED_TRACE(Utf8FromWide(button));
        const POINT point = Middle(button);
        MoveTo(point);
        Dawdle();
        Before before = LookAtDisk();
        const wchar_t* answer = nullptr;
        const auto reply = [&] {
            Dawdle();
            before = LookAtDisk();
            answer = Pick<const wchar_t*>({Yes, Yes, No, No, nullptr});
            answer ? Click(answer) : Press("Escape");
        };
        bool asked = false;
        if (button == L"btn_close" || button == L"btn_stop" || button == L"progress_page/btn_back")
            asked = WithQuestion([&] { Click(point); }, reply);
        else
            Click(point);

        const bool closes = button == L"btn_close" && (!asked || answer);
        EXPECT_TRUE(!closes || IsClosed());
        const bool givenUp = asked && answer == (closes ? No : Yes);
        if (givenUp && !closes)
            AwaitRemoval();
        if (before == Before::Finished) {
            EXPECT_TRUE(IsFinished());
        } else if (givenUp) {
            EXPECT_TRUE(IsNothingLeft() || IsFinished());
        } else if (before == Before::Arrived) {
            EXPECT_TRUE(FindUnfinished() || RunUntil([&] { return IsFinished(); }));
        }
        if (!Root().is_window())
            Relaunch();
    }

    void FinishDownload()
    {
        Close();
        RemoveFinishedImage();
        m_site.ClearFaults();
        Launch();
        if (Shows(L"virtual_panel"))
            Download(m_target);
        ASSERT_TRUE(Appears(L"btn_open"));
        EXPECT_TRUE(IsFinished());
    }

private:
    enum class Before { Nothing, Arrived, Finished };
    static constexpr int FragmentCount = 8;

    static std::string Read(const std::filesystem::path& path)
    {
        return (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str();
    }
    bool OneIn(unsigned count) { return m_random() % count == 0; }
    template <class Choice>
    Choice Pick(std::initializer_list<Choice> choices)
    {
        return choices.begin()[m_random() % choices.size()];
    }

    bool IsChecking() const { return Text(L"progress_description").starts_with(L"Please wait"); }
    bool IsFinished() const { return IsOnlyImageLeft() && Read(m_target / "sample.img") == m_image; }
    // A download that completes meanwhile may be found although its folder is gone. The second call finds none then.
    static std::optional<DownloadParams> FindUnfinished()
    {
        try {
            return FindPausedDownload();
        } catch (const HRX&) {
            return FindPausedDownload();
        }
    }
    Before LookAtDisk() const
    {
        if (const std::optional<DownloadParams> unfinished = FindUnfinished())
            return unfinished->HasArrived ? Before::Arrived : Before::Nothing;
        return IsOnlyImageLeft() ? Before::Finished : Before::Nothing;
    }

    void ChangeSite()
    {
        m_site.ClearFaults();
        // The image is hashed in order, so a late first fragment leaves most of the work to the final check.
        const Fault late{Fault::Kind::Slow, 8 * FragmentSize};
        const Fault fault = Pick({Fault(), late, late, Stall, {Fault::Kind::Status, 503}, {Fault::Kind::Reset, 50}});
        m_site.AddFault(Pick({PackageList, DownloadList, LastFragment, "*/fragment-0001", "*/fragment-0001"}), fault);
        m_site.AddFault("*/fragment-0001", late);
    }

    std::wstring ChooseButton()
    {
        if (Shows(L"pleasewait_animate"))
            Dawdle();
        SetWindowTextW(Item(L"edit")->hwnd, WideFromUtf8(m_target.string()).c_str());
        std::vector<std::wstring> shown;
        for (const wchar_t* button : {L"virtual_panel", L"btn_download", L"btn_pause", L"btn_resume", L"btn_stop",
                                      L"btn_retry", L"progress_page/btn_back"}) {
            if (Shows(button))
                shown.emplace_back(button);
        }
        return shown.empty() || OneIn(8) ? L"btn_close" : shown[m_random() % shown.size()];
    }

    // Waits between no time and a quarter of a second, but not beyond the start of the image's check.
    void Dawdle()
    {
        const Clock::time_point end = Clock::now() + std::chrono::milliseconds((1 << m_random() % 9) - 1);
        RunUntil([&] { return Clock::now() >= end || (Shows(L"btn_pause") && IsChecking()); });
    }

    // The files are removed in the background; a close must not cut that short.
    void AwaitRemoval()
    {
        if (OneIn(3)) {
            Click(L"btn_close");
            EXPECT_TRUE(IsClosed());
        } else {
            EXPECT_TRUE(RunUntil([&] { return Shows(L"settings_page") || Shows(L"btn_open"); }));
        }
    }

    void RemoveFinishedImage()
    {
        if (IsOnlyImageLeft()) {
            EXPECT_TRUE(IsFinished());
            std::filesystem::remove(m_target / "sample.img");
        }
    }
    void Relaunch()
    {
        RemoveFinishedImage();
        ChangeSite();
        Launch();
    }

    std::mt19937 m_random{GTEST_FLAG_GET(shuffle) ? unsigned(testing::UnitTest::GetInstance()->random_seed()) : 1};
    std::string m_image;
};

TEST_F(RandomUser, LosesNothingAndLeavesNothingBehind)
{
    constexpr int Actions = 250;
    for (int action = 0; action < Actions && !HasFailure(); ++action)
        Act();
    FinishDownload();
}

class StallingSite : public Wizard {
protected:
    // A busy machine may delay any one attempt; a wait for the site would delay all of them.
    void ExpectPrompt(const char* stalled, const wchar_t* button, const wchar_t* answer = nullptr)
    {
        constexpr int Attempts = 10;
        for (int attempt = 0; attempt < Attempts; ++attempt) {
            RunInto(stalled);
            Clock::time_point start = Clock::now();
            if (answer)
                WithQuestion([&] { Click(button); }, [&] { start = Clock::now(), Click(answer); });
            else
                Click(button);
            ASSERT_TRUE(RunUntil([&] { return !Root().is_window() || !Shows(L"btn_pause"); }));
            if (Clock::now() - start < 5s)
                return;
        }
        ADD_FAILURE() << Utf8FromWide(button) << " is slow while " << stalled << " stalls";
    }

private:
    void RunInto(const char* stalled)
    {
        Close();
        m_site.ClearFaults();
        m_site.AddFault(stalled, {Fault::Kind::Stall, 10});
        const int requests = m_site.CountRequests(stalled);
        Launch();
        if (stalled == PackageList)
            Click(L"virtual_panel");
        else if (Shows(L"virtual_panel"))
            Download(m_target);
        ASSERT_TRUE(RunUntil([&] { return m_site.CountRequests(stalled) > requests; }));
    }
};

TEST_F(StallingSite, NeverFreezesTheWindow)
{
    ExpectPrompt(PackageList, L"btn_close");
    for (const char* stalled : {DownloadList, LastFragment}) {
        ExpectPrompt(stalled, L"btn_pause");
        ExpectPrompt(stalled, L"btn_stop", Yes);
        ExpectPrompt(stalled, L"btn_close", Yes);
        ExpectPrompt(stalled, L"btn_close", No);
    }
}

} // namespace
