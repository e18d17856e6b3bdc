#include "tools/appliancedownloader/common/cryptohash.h"

#include "common/errorhandling/results.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

std::wstring WriteSample(const std::string& content)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "hashed";
    std::ofstream(path, std::ios::binary) << content;
    return PathFromLocal(path.string());
}

TEST(FileHash, IsTheDigestInTheFormOfTheLists)
{
    EXPECT_EQ(Crypto::CalculateFileHashString(WriteSample("abc"), true), L"900150983CD24FB0D6963F7D28E17F72");
    EXPECT_EQ(Crypto::CalculateFileHashString(WriteSample("abc"), false), L"900150983cd24fb0d6963f7d28e17f72");
    // One byte more than a block.
    EXPECT_EQ(Crypto::CalculateFileHashString(WriteSample(std::string(0x80001, 'a')), true),
              L"49CA33C1F3081D943D28C257304960A1");
}

TEST(FileHash, IsEmptyWhenThereIsNothingToCompare)
{
    EXPECT_EQ(Crypto::CalculateFileHashString(WriteSample(""), true), L"");
    const std::atomic<bool> cancel = true;
    EXPECT_EQ(Crypto::CalculateFileHashString(WriteSample("abc"), true, &cancel), L"");
    EXPECT_THROW(Crypto::CalculateFileHashString(L"\\nowhere", true), HRX);
}

TEST(FileHash, RefusesCallsOutOfTurn)
{
    Crypto::cryptohash_t<Crypto::CALG_MD5> hash;
    EXPECT_THROW(hash.update("a", 1), HRX);
    EXPECT_THROW(hash.finalize(), HRX);
    hash.begin();
    EXPECT_THROW(hash.begin(), HRX);
}

} // namespace
