// What becomes of the files in the destination when any file call of a download fails.

#include "tests/downloadmaster/enginefixture.h"
#include "tests/downloadmaster/failingcalls.h"

namespace {

// Only completion and the user's own answer end a download, and its end removes only what the download has made.
class FileFaults : public EngineTest {
protected:
    enum class Answer { Discard, Retry, PutImageByHand, Count };

    FileFaults()
    {
        m_package.imageSize = ImageSize;
        m_package.fragmentSize = FragmentSize;
        MakeSamplePackage(m_root / "site", m_package);
        EXPECT_EQ(Download(), DownloadOutcome::Completed);
        m_finished = ReadTarget("sample.img");
    }

    // Returns false when the download makes fewer than `call` calls.
    bool FailAt(size_t call, FailingCalls::Extent extent)
    {
        const FailingCalls faults(m_target, call, extent);
        DownloadJob job(m_params);
        try {
            m_hasCompleted = RunJob(job) == DownloadOutcome::Completed;
        } catch (const HRX&) {
            m_hasCompleted = false;
        }
        m_hasArrived = job.GetParams().HasArrived;
        m_canRecord = extent == FailingCalls::Once && !faults.HasLostData();
        return faults.GetCount() > call;
    }

    void Check(Answer answer, const std::string& oldImage) // which is empty when there was none
    {
        const std::string image = ReadTarget("sample.img");
        EXPECT_TRUE(!m_hasCompleted || image == m_finished);
        EXPECT_TRUE(!m_hasArrived || FindPausedDownload()) << "the next start must find what has arrived";
        EXPECT_TRUE(oldImage.empty() || image == oldImage || HoldsFragment(image))
            << "the old image has changed before there was something to put in its place";
        if (answer == Answer::Retry) {
            EXPECT_EQ(Download(), DownloadOutcome::Completed);
            EXPECT_TRUE(ReadTarget("sample.img") == m_finished);
            EXPECT_EQ(FilesInTarget(), Names{"sample.img"});
            return;
        }
        const std::string byHand(m_finished.size(), 'h');
        if (answer == Answer::PutImageByHand) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20)); // some file systems keep times so coarsely
            WriteFileText(m_image, byHand);
        }
        DiscardDownload(m_params);
        EXPECT_FALSE(FindPausedDownload());
        const bool isUsers = !oldImage.empty() && image == oldImage;
        if (answer == Answer::PutImageByHand) {
            EXPECT_TRUE(ReadTarget("sample.img") == byHand || !m_canRecord);
        } else if (isUsers) {
            EXPECT_TRUE(ReadTarget("sample.img") == image);
        } else if (m_canRecord) {
            EXPECT_EQ(FilesInTarget(), m_hasCompleted ? Names{"sample.img"} : Names{});
        }
    }

    bool HoldsFragment(const std::string& image) const
    {
        return image.starts_with(m_finished.substr(0, FragmentSize)) ||
               image.find(m_finished.substr(FragmentSize)) == FragmentSize;
    }

    static constexpr uint64_t FragmentSize = 20'000;
    static constexpr uint64_t ImageSize = 2 * FragmentSize;
    std::string m_finished;
    bool m_hasCompleted = false;
    bool m_hasArrived = false;
    bool m_canRecord = false; // the disk has taken the record of what was changed last
};

TEST_F(FileFaults, CostTheUserNeitherAFileNorWhatHasArrived)
{
    const std::string oldImages[] = {"", std::string(ImageSize, 'x'), std::string(ImageSize / 2, 'x')};
    for (const std::string& oldImage : oldImages) {
        for (const auto extent : {FailingCalls::Once, FailingCalls::FromThenOn}) {
            size_t call = 0;
            for (bool hasFailed = true; hasFailed && !HasFailure(); ++call) {
                // Every call meets every answer, at one or another of the images.
                const auto answer = Answer((call + oldImage.size() * 2 / ImageSize) % size_t(Answer::Count));
                SCOPED_TRACE(testing::Message() << "call " << call << ", extent " << extent << ", old image of "
                                                << oldImage.size() << ", answer " << int(answer));
                fs::remove_all(m_target);
                fs::create_directory(m_target);
                if (!oldImage.empty())
                    WriteFileText(m_image, oldImage);
                hasFailed = FailAt(call, extent);
                Check(answer, oldImage);
            }
            EXPECT_GT(call, 20u);
        }
    }
}

TEST_F(FileFaults, AnOldImageStaysWhenTheNewOneCannotBeSoLarge)
{
    WriteFileText(m_image, "mine");
    const FailingCalls faults(m_target, 0, FailingCalls::Reserving);
    EXPECT_NE(GetRefusal().find(m_image), std::string::npos) << "the user must learn which disk is full";
    EXPECT_TRUE(ReadTarget("sample.img") == "mine");
    EXPECT_EQ(m_site.CountRequests("*/fragment-*"), 2) << "of the first download, in the constructor";
}

TEST_F(FileFaults, AnOldImageGivesWayOnlyWhereTheNewOneAndAFewFragmentsHaveRoom)
{
    constexpr uint64_t fragment = 256 << 10;
    constexpr uint64_t size = 12 * fragment;
    m_package.imageSize = size;
    m_package.fragmentSize = fragment;
    MakeSamplePackage(m_root / "site", m_package);
    const std::string oldImage(size / 4, 'x');
    for (const double fragments : {0.5, 1.5, 2.5, 3.5, 5.0}) {
        SCOPED_TRACE(testing::Message() << "room for " << fragments << " fragments beside the image");
        WriteFileText(m_image, oldImage);
        const SmallDisk disk(m_target, size + uint64_t(fragments * fragment));
        if (fragments > 3) {
            EXPECT_EQ(Download(), DownloadOutcome::Completed);
        } else {
            EXPECT_NE(GetRefusal().find(m_image), std::string::npos);
            EXPECT_TRUE(ReadTarget("sample.img") == oldImage);
        }
        fs::remove_all(m_target);
        fs::create_directory(m_target);
    }

    // A fragment that an earlier run has fetched takes up a part of this room.
    WriteFileText(m_image, oldImage);
    const SmallDisk disk(m_target, size + 3 * fragment + fragment / 2);
    fs::create_directory(m_work);
    fs::copy_file(m_root / "site/sample/fragment-0001", m_work / "fragment-0001");
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
}

} // namespace
