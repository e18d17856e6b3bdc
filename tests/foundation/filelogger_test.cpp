#include "common/errorhandling/filelogger.h"
#include "common/errorhandling/log.h"
#include "platform/environment.h"
#include "platform/process.h"
#include "platform/text.h"

#include <gmock/gmock.h>

#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

using testing::ElementsAre;

namespace {

std::wstring debugOutput;

class FileLoggerTest : public testing::Test {
protected:
    FileLoggerTest()
    {
        std::filesystem::remove_all(m_folder);
        debugOutput.clear();
        m_previousHook = SetDebugOutputHook([](const wchar_t* text) { debugOutput += text; });
    }
    ~FileLoggerTest() override
    {
        SetDebugOutputHook(m_previousHook);
        for (const wchar_t* name :
             {L"GS_Logger_Path", L"GS_Logger_KeepOpenInterval", L"GS_Logger_LogFileSizeThresholdMB"})
            SetEnvironmentVariableW(name, nullptr);
        GetLogManager().GetSettings().Refresh();
    }

    void Set(const wchar_t* name, const wchar_t* value)
    {
        SetEnvironmentVariableW((std::wstring(L"GS_Logger_") + name).c_str(), value);
        m_settings.Refresh();
    }

    std::vector<std::wstring> ReadLines() const
    {
        std::ifstream file(m_file, std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(file), {}};
        std::u16string units(bytes.size() / 2, u'\0');
        std::memcpy(units.data(), bytes.data(), units.size() * 2);
        std::vector<std::wstring> lines;
        const std::wstring text = WideFromUtf16(units);
        for (size_t start = 0, end; start < text.size(); start = end + 2) {
            end = std::min(text.find(L"\r\n", start), text.size());
            lines.push_back(text.substr(start, end - start));
        }
        return lines;
    }

    const std::filesystem::path m_folder = std::filesystem::temp_directory_path() / "filelogger";
    const std::filesystem::path m_file = m_folder / "logs" / "test.log";
    LoggerSettings m_settings;
    FileLogger m_logger{m_settings, L"test.log", [] { return std::wstring(L"Banner\r\n"); }};

private:
    DebugOutputHook m_previousHook = nullptr;
};

void WriteLines(FileLogger& logger, int writer, int count)
{
    for (int i = 0; i < count; ++i) {
        const std::wstring line =
            std::to_wstring(writer) + L":" + std::to_wstring(i) + std::wstring(size_t(i % 200), L'.') + L"\r\n";
        logger.Write(line.c_str(), int(line.size()));
    }
}

TEST_F(FileLoggerTest, ThreadsAndProcessesLoseAndTearNoLine)
{
    Set(L"Path", PathFromLocal((m_folder / "logs").string()).c_str());
    Set(L"KeepOpenInterval", L"1"); // the file is reopened while other threads write to it
    constexpr int threads = 8;
    constexpr int linesEach = 5000;

    const pid_t child = fork();
    if (child == 0) {
        WriteLines(m_logger, threads, linesEach);
        _exit(0);
    }
    std::vector<std::thread> writers;
    for (int i = 0; i < threads; ++i)
        writers.emplace_back([&, i] { WriteLines(m_logger, i, linesEach); });
    for (std::thread& writer : writers)
        writer.join();
    int status = -1;
    waitpid(child, &status, 0);
    ASSERT_EQ(status, 0);

    std::multiset<std::wstring> expected = {L"Banner", L"Banner"};
    for (int writer = 0; writer <= threads; ++writer)
        for (int i = 0; i < linesEach; ++i)
            expected.insert(std::to_wstring(writer) + L":" + std::to_wstring(i) + std::wstring(size_t(i % 200), L'.'));
    const std::vector<std::wstring> lines = ReadLines();
    EXPECT_EQ(lines.front(), L"Banner");
    EXPECT_TRUE(std::multiset<std::wstring>(lines.begin(), lines.end()) == expected);
    EXPECT_EQ(debugOutput, L"");
}

TEST_F(FileLoggerTest, ADeletedFileComesBackWithItsBanner)
{
    Set(L"Path", PathFromLocal((m_folder / "logs").string()).c_str());
    Set(L"KeepOpenInterval", L"0");
    m_logger.Write(L"Grüße \U0001F600\r\n", -1);
    m_logger.Write(L"second and more", 6);
    EXPECT_THAT(ReadLines(), ElementsAre(L"Banner", L"Grüße \U0001F600", L"second"));
    std::filesystem::remove_all(m_folder);
    m_logger.Write(L"third", 5);
    EXPECT_THAT(ReadLines(), ElementsAre(L"Banner", L"third"));
}

TEST_F(FileLoggerTest, AFullFileTakesNoMoreLines)
{
    Set(L"Path", PathFromLocal((m_folder / "logs").string()).c_str());
    Set(L"KeepOpenInterval", L"0");
    Set(L"LogFileSizeThresholdMB", L"1");
    std::filesystem::create_directories(m_file.parent_path());
    std::ofstream(m_file).close();
    std::filesystem::resize_file(m_file, 1024 * 1024);
    m_logger.Write(L"lost", 4);
    m_logger.Write(L"lost", 4);
    EXPECT_EQ(std::filesystem::file_size(m_file), 1024u * 1024u);
    EXPECT_EQ(debugOutput,
              L"FileLogger: log file '" + PathFromLocal(m_file.string()) + L"' is too big (size=1MB threshold=1MB)\n");
    Set(L"LogFileSizeThresholdMB", L"0");
    m_logger.Write(L"kept", 4);
    EXPECT_GT(std::filesystem::file_size(m_file), 1024u * 1024u);
}

TEST_F(FileLoggerTest, AFileThatCannotBeOpenedIsReportedToTheDebugger)
{
    std::filesystem::create_directories(m_file);
    const std::wstring path = PathFromLocal(m_file.string());
    FileLogger logger(m_settings, path, [] { return std::wstring(); });
    logger.Write(L"lost", 4);
    EXPECT_EQ(debugOutput, L"FileLogger: cannot open log file '" + path + L"' (error: 0x80070005)\n");
}

// The program's own log: its name, its location and its banner.
TEST(ProgramLog, LiesInTheTemporaryFolder)
{
    LOG(INFO, L"A line of the program");
    const std::string path = LocalPath(GetTempFolder() + LogFileName());
    EXPECT_TRUE(path.ends_with("/test_foundation.log"));
    std::ifstream file(path, std::ios::binary);
    std::string text{std::istreambuf_iterator<char>(file), {}};
    std::erase(text, '\0');
    EXPECT_TRUE(text.starts_with(std::string(100, '*') + "\r\n*** Module: \\")) << text.substr(0, 200);
    EXPECT_NE(text.find("*** Version: 1.0.0.0\r\n*** Module description: Orvantis Download Manager\r\n"), text.npos);
    EXPECT_NE(text.find("| A line of the program\r\n"), text.npos);
}

} // namespace
