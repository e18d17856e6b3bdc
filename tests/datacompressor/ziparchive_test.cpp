#include "common/datacompressor/ziparchive.h"

#include "common/datacompressor/ziperror.h"
#include "platform/crypto.h"
#include "platform/files.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

namespace {

using DataCompressor::ZipArchive;

class ZipArchiveTest : public testing::Test {
protected:
    ZipArchiveTest()
    {
        std::filesystem::remove_all(m_root);
        std::filesystem::create_directories(m_root / "out");
    }
    ~ZipArchiveTest() override { std::filesystem::remove_all(m_root); }

    std::wstring GetArchivePath() const { return PathFromLocal((m_root / "a.zip").string()); }
    std::wstring GetOutputFolder() const { return PathFromLocal((m_root / "out").string()); }

    void AddEntry(const wchar_t* name, const std::string& content) const
    {
        ZipArchive archive(GetArchivePath().c_str());
        archive.CreateEntry(name);
        archive.Write(content.data(), uint32_t(content.size()));
    }

    HRESULT Extract(bool overwrite = true) const
    {
        return ZipArchive(GetArchivePath().c_str()).ExtractAll(GetOutputFolder().c_str(), overwrite);
    }

    static std::string ReadFileText(const std::filesystem::path& path)
    {
        std::ifstream file(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Everything below the test's folder, except the archive and the output folder themselves.
    std::vector<std::string> ListFiles() const
    {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(m_root))
            if (entry.path() != m_root / "out" && entry.path() != m_root / "a.zip")
                names.push_back(entry.path().lexically_relative(m_root).string());
        return names;
    }

    const std::filesystem::path m_root = std::filesystem::temp_directory_path() / "ziparchive";
};

TEST_F(ZipArchiveTest, GivesBackWhatWasWritten)
{
    std::string large(0x40001, ' ');
    for (size_t i = 0; i < large.size(); ++i)
        large[i] = char(i * i >> 7);
    AddEntry(L"large.bin", large);
    AddEntry(L"sub\\päck.xml", "<nr/>");
    AddEntry(L"empty", "");
    AddEntry(L"folder\\", "");
    std::ofstream(m_root / "out/empty") << "older and longer";

    EXPECT_EQ(Extract(), S_OK);
    EXPECT_EQ(ReadFileText(m_root / "out/large.bin"), large);
    EXPECT_EQ(ReadFileText(m_root / "out/sub/päck.xml"), "<nr/>");
    EXPECT_EQ(ReadFileText(m_root / "out/empty"), "");
    EXPECT_TRUE(std::filesystem::is_directory(m_root / "out/folder"));
    EXPECT_EQ(Extract(false), HRESULT_FROM_WIN32(ERROR_FILE_EXISTS));

    ZipArchive archive(GetArchivePath().c_str());
    char text[3] = {};
    archive.OpenEntry(L"sub\\päck.xml");
    EXPECT_EQ(archive.Read(text, sizeof(text)), 3);
    EXPECT_EQ(archive.Read(text, sizeof(text)), 2);
    EXPECT_EQ(archive.Read(text, sizeof(text)), 0);
    EXPECT_THROW(archive.OpenEntry(L"missing"), HRX);
    EXPECT_THROW(archive.CreateEntry(L"empty"), HRX);
}

TEST_F(ZipArchiveTest, WritesNothingOutsideTheFolder)
{
    for (const wchar_t* const name : {L"..\\escaped", L"a\\..\\..\\escaped", L"..\\outside\\escaped", L"..\\out"}) {
        std::filesystem::remove(m_root / "a.zip");
        AddEntry(name, "x");
        EXPECT_EQ(Extract(), DataCompressor::ZIP_E_INVALID_PATH);
        EXPECT_EQ(ListFiles(), std::vector<std::string>{});
    }
}

TEST_F(ZipArchiveTest, ReportsWhatIsMissing)
{
    EXPECT_EQ(Extract(), S_FALSE);
    AddEntry(L"a", "x");
    std::filesystem::remove_all(m_root / "out");
    EXPECT_EQ(Extract(), DataCompressor::ZIP_E_NO_FOLDER);
    std::ofstream(m_root / "a.zip") << "no archive";
    EXPECT_THROW(ZipArchive(GetArchivePath().c_str()), HRX);
}

TEST_F(ZipArchiveTest, NoDamageGoesUnnoticedOrCrashes)
{
    const std::string content = "the same text again, the same text again, and the same text again";
    AddEntry(L"a.txt", content);
    const std::string intact = ReadFileText(m_root / "a.zip");
    int noticed = 0;
    const auto check = [&](const std::string& damaged) {
        std::ofstream(m_root / "a.zip", std::ios::binary) << damaged;
        std::filesystem::remove_all(m_root / "out");
        std::filesystem::create_directory(m_root / "out");
        try {
            if (Extract() != S_OK) {
                ++noticed;
                return;
            }
            // Only metadata such as the name and the date is not covered by a checksum.
            for (const std::string& name : ListFiles())
                if (std::filesystem::is_regular_file(m_root / name)) {
                    EXPECT_EQ(ReadFileText(m_root / name), content);
                }
        } catch (const HRX&) {
            ++noticed;
        }
    };
    for (size_t i = 0; i < intact.size(); ++i) {
        check(intact.substr(0, i));
        for (const char change : {'\x01', '\x80', '\xFF'}) {
            std::string damaged = intact;
            damaged[i] = char(damaged[i] ^ change);
            check(damaged);
        }
    }
    EXPECT_GT(noticed, int(intact.size()));
}

TEST_F(ZipArchiveTest, ReadsAndChecksAZip64Archive)
{
    std::vector<std::byte> bytes; // made by "zip -fz" from a file a.txt
    ASSERT_TRUE(
        BytesFromBase64("UEsDBC0AAAAAACpiml3SEV/N//////////8FABQAYS50eHQBABAACgAAAAAAAAAKAAAAAAAAAHNpeHR5LWZvdXJQSwEC"
                        "HgMtAAAAAAAqYppd0hFfzQoAAAD/////BQAMAAAAAAABAAAApIEAAAAAYS50eHQBAAgACgAAAAAAAABQSwYGLAAAAAAA"
                        "AAAeAy0AAAAAAAAAAAABAAAAAAAAAAEAAAAAAAAAPwAAAAAAAABBAAAAAAAAAFBLBgcAAAAAgAAAAAAAAAABAAAAUEsF"
                        "BgAAAAABAAEAPwAAAP////8AAA==",
                        bytes));
    std::string archive(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    std::ofstream(m_root / "a.zip", std::ios::binary) << archive;
    EXPECT_EQ(Extract(), S_OK);
    EXPECT_EQ(ReadFileText(m_root / "out/a.txt"), "sixty-four");

    archive[archive.find("sixty")] = 'S';
    std::ofstream(m_root / "a.zip", std::ios::binary) << archive;
    EXPECT_EQ(Extract(), DataCompressor::ZIP_E_CHECKSUM);
}

TEST_F(ZipArchiveTest, StopsUnpackingAtTheLimitForAllEntries)
{
    constexpr size_t limit = 3 << 20;
    AddEntry(L"first", std::string(2 << 20, 0));
    AddEntry(L"second", std::string(2 << 20, 0));
    EXPECT_EQ(ZipArchive(GetArchivePath().c_str()).ExtractAll(GetOutputFolder().c_str(), true, limit),
              HRESULT_FROM_WIN32(ERROR_FILE_TOO_LARGE));
    EXPECT_LE(file_size(m_root / "out/first") + file_size(m_root / "out/second"), limit);
}

} // namespace
