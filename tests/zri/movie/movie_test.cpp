#include "common/zri/controls/movie.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

using ZRILibrary::CMovie;

using zri::signals::emit_signal;

class Movie : public LayoutFixture {
protected:
    CMovie& Open(const std::string& lastDelay)
    {
        Load(R"(<layout><movie control.type="movie" size="20,20">
                    <first framedelay="1"/><second framedelay="1"/><last framedelay=")" +
             lastDelay + R"("/></movie></layout>)");
        return ControlAt<CMovie>(L"movie");
    }

    std::wstring VisibleFrames() const
    {
        std::wstring names;
        for (const auto& frame : *Item(L"movie")->children)
            names += frame->is_visible() ? frame->name : L"";
        return names;
    }
};

TEST_F(Movie, RepeatsUntilItIsStopped)
{
    CMovie& movie = Open("1");
    SignalSpy<> started(&movie, L"started");
    EXPECT_EQ(VisibleFrames(), L"first");
    EXPECT_FALSE(movie.IsRunning());
    emit_signal(&movie, L"StartStop", true);
    EXPECT_TRUE(RunUntil([&] { return started.count >= 3; }));
    emit_signal(&movie, L"Stop");
    EXPECT_FALSE(movie.IsRunning());
    EXPECT_EQ(VisibleFrames(), L"first");
}

TEST_F(Movie, PausesAndContinuesAtItsFrame)
{
    CMovie& movie = Open("30000");
    SignalSpy<> paused(&movie, L"paused");
    emit_signal(&movie, L"ToggleStartPause");
    ASSERT_TRUE(RunUntil([&] { return VisibleFrames() == L"last"; }));
    emit_signal(&movie, L"ToggleStartPause");
    emit_signal(&movie, L"Pause");
    EXPECT_EQ(paused.count, 1);
    emit_signal(&movie, L"Continue");
    EXPECT_TRUE(movie.IsRunning());
    EXPECT_EQ(VisibleFrames(), L"last");
}

TEST_F(Movie, EndsAtAFrameWithoutDelay)
{
    for (const auto& [delay, starts] : {std::pair{"-3", 1}, {"0", 2}}) {
        CMovie& movie = Open(delay);
        SignalSpy<> started(&movie, L"started");
        SignalSpy<> finished(&movie, L"finished");
        emit_signal(&movie, L"Start");
        ASSERT_TRUE(RunUntil([&] { return finished.count == 1; }));
        EXPECT_EQ(started.count, starts);
        EXPECT_FALSE(movie.IsRunning());
        EXPECT_EQ(VisibleFrames(), L"first");
    }
}

} // namespace
