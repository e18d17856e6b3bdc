#include "platform/registry.h"

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/posix/registrystore.h"
#include "platform/shell.h"
#include "platform/text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr LSTATUS success = StatusFromCode(ERROR_SUCCESS);
constexpr const wchar_t* testKey = L"Software\\Orvantis\\Test";

LSTATUS SetText(HKEY key, const wchar_t* name, const std::wstring& text, DWORD type = REG_SZ)
{
    return RegSetValueExW(key, name, type, text.c_str(), DWORD((text.size() + 1) * sizeof(wchar_t)));
}

std::wstring GetText(HKEY key, const wchar_t* name)
{
    DWORD size = 0;
    if (RegGetValueW(key, nullptr, name, RRF_RT_REG_SZ, nullptr, nullptr, &size) != success)
        return L"missing";
    std::wstring text(size / sizeof(wchar_t), L'?');
    EXPECT_EQ(RegGetValueW(key, nullptr, name, RRF_RT_REG_SZ, nullptr, text.data(), &size), success);
    EXPECT_EQ(text.back(), L'\0');
    text.pop_back();
    return text;
}

class Registry : public testing::Test {
protected:
    Registry()
    {
        std::filesystem::remove_all(RegistryFolder());
        EXPECT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, testKey, KEY_READ | KEY_WRITE, &m_key), success);
    }
    ~Registry() override { RegCloseKey(m_key); }

    static std::string File() { return RegistryFolder() + "/registry.ini"; }
    static std::string Content()
    {
        std::string content;
        ReadWholeFile(PathFromLocal(File()).c_str(), content);
        return content;
    }

    HKEY m_key = nullptr;
};

TEST_F(Registry, TextsComeBackWhatTheyHold)
{
    const std::wstring texts[] = {L"",
                                  L"\\home\\me\\My Downloads",
                                  L"  blanks  ",
                                  L"two\r\nlines\t100%0A",
                                  L"[x]=;#",
                                  L"€ \U0001F600",
                                  std::wstring(5000, L'x'),
                                  L"=a:dword=b"};
    for (const std::wstring& text : texts) {
        // Any text is valid as a value, as a value name, and as part of a key name.
        const std::wstring name = text.substr(0, 100);
        EXPECT_EQ(SetText(m_key, name.c_str(), text), success);
        EXPECT_EQ(GetText(m_key, name.c_str()), text);
        HKEY below = nullptr;
        ASSERT_EQ(RegCreateKeyExW(m_key, (L"k" + name).c_str(), KEY_WRITE, &below), success);
        EXPECT_EQ(SetText(below, nullptr, L"default"), success);
        EXPECT_EQ(GetText(below, L""), L"default");
        RegCloseKey(below);
    }
    for (const std::wstring& text : texts)
        EXPECT_EQ(GetText(m_key, text.substr(0, 100).c_str()), text);
}

TEST_F(Registry, ReadsByTheRulesOfItsCallers)
{
    EXPECT_EQ(SetText(m_key, L"Text", L"abc"), success);
    EXPECT_EQ(SetText(m_key, L"TEXT", L"abcd"), success); // the same value
    EXPECT_EQ(SetText(m_key, L"Path", L"%GS_RegistryTest%\\x", REG_EXPAND_SZ), success);
    const DWORD number = 0x12345678;
    EXPECT_EQ(RegSetValueExW(m_key, L"Number", REG_DWORD, &number, sizeof(number)), success);
    EXPECT_EQ(RegSetValueExW(m_key, L"Number", REG_DWORD, &number, 3), StatusFromCode(ERROR_INVALID_PARAMETER));
    EXPECT_EQ(RegSetValueExW(m_key, L"Bytes", REG_BINARY, "\0\xFF", 2), success);
    SetEnvironmentVariableW(L"GS_RegistryTest", L"expanded");

    DWORD type = 0;
    DWORD read = 0;
    DWORD size = sizeof(read);
    EXPECT_EQ(RegQueryValueExW(m_key, L"number", &type, &read, &size), success);
    EXPECT_EQ(std::tuple(type, read, size), std::tuple(REG_DWORD, number, 4u));
    wchar_t buffer[5] = {};
    size = 4 * sizeof(wchar_t);
    EXPECT_EQ(RegQueryValueExW(m_key, L"Text", &type, buffer, &size), StatusFromCode(ERROR_MORE_DATA));
    EXPECT_EQ(size, sizeof(buffer));
    EXPECT_EQ(RegQueryValueExW(m_key, L"Text", &type, buffer, &size), success);
    EXPECT_STREQ(buffer, L"abcd");
    EXPECT_EQ(GetText(m_key, L"Path"), L"expanded\\x");
    EXPECT_EQ(RegGetValueW(m_key, nullptr, L"Number", RRF_RT_REG_SZ, nullptr, nullptr, nullptr),
              StatusFromCode(ERROR_UNSUPPORTED_TYPE));
    EXPECT_EQ(RegQueryValueExW(m_key, L"Missing", nullptr, nullptr, nullptr), StatusFromCode(ERROR_FILE_NOT_FOUND));
    HKEY none = nullptr;
    EXPECT_EQ(RegOpenKeyExW(m_key, L"Missing", KEY_READ, &none), StatusFromCode(ERROR_FILE_NOT_FOUND));

    std::vector<std::wstring> names;
    LSTATUS status = success;
    for (DWORD i = 0, room = 1; status != StatusFromCode(ERROR_NO_MORE_ITEMS);) {
        std::wstring name(room, L'?');
        DWORD length = room;
        status = RegEnumValueW(m_key, i, name.data(), &length, nullptr, nullptr, nullptr);
        if (status == StatusFromCode(ERROR_MORE_DATA)) {
            room = length;
        } else if (status == success) {
            names.push_back(name.substr(0, length));
            ++i;
        }
    }
    EXPECT_THAT(names, testing::UnorderedElementsAre(L"TEXT", L"Path", L"Number", L"Bytes"));

    EXPECT_EQ(RegDeleteValueW(m_key, L"text"), success);
    EXPECT_EQ(RegDeleteValueW(m_key, L"text"), StatusFromCode(ERROR_FILE_NOT_FOUND));
    ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, L"software\\ORVANTIS\\", KEY_READ, &none), success); // a parent
    RegCloseKey(none);
}

TEST_F(Registry, DamageCostsNothingElse)
{
    const std::string damaged = "\xFF\xFE garbage \x01\n"
                                "# my note\n"
                                "[HKEY_CURRENT_USER\\Software\\Orvantis\\Test]\r\n"
                                " Good = by hand \r\n"
                                "Number:dword=many\n"
                                "Odd:colour=red\n"
                                "half a li\n"
                                "\n"
                                "[HKEY_CURRENT_USER\\Softw\n"
                                "Good=of another key";
    std::ofstream(File()) << damaged;
    EXPECT_EQ(GetText(m_key, L"Good"), L"by hand");
    EXPECT_EQ(RegQueryValueExW(m_key, L"Number", nullptr, nullptr, nullptr), StatusFromCode(ERROR_INVALID_DATA));
    EXPECT_EQ(SetText(m_key, L"New", L"value"), success);
    std::string expected = damaged + "\n";
    expected.insert(expected.find("\n\n") + 1, "New=value\n");
    EXPECT_EQ(Content(), expected);

    // An unreadable file is not replaced.
    std::filesystem::remove(File());
    std::filesystem::create_directory(File());
    EXPECT_EQ(SetText(m_key, L"New", L"value"), StatusFromCode(ERROR_ACCESS_DENIED));
    EXPECT_EQ(GetText(m_key, L"New"), L"missing");
    EXPECT_TRUE(std::filesystem::is_directory(File()));
}

// Runs `work` in a process of its own.
template <typename Work>
pid_t Start(Work work)
{
    const pid_t process = fork();
    if (process == 0) {
        work();
        _exit(0);
    }
    return process;
}

TEST_F(Registry, ProcessesWriteAtOnceAndNothingIsLost)
{
    constexpr int count = 25;
    std::vector<pid_t> processes;
    for (int writer = 0; writer < 4; ++writer) {
        processes.push_back(Start([&] {
            for (int i = 0; i < count; ++i)
                SetText(m_key, FormatText(L"%d-%d", writer, i).c_str(), L"x");
        }));
    }
    for (const pid_t process : processes)
        waitpid(process, nullptr, 0);
    for (int writer = 0; writer < 4; ++writer) {
        for (int i = 0; i < count; ++i)
            EXPECT_EQ(GetText(m_key, FormatText(L"%d-%d", writer, i).c_str()), L"x");
    }
}

TEST_F(Registry, KilledWriterLeavesAWholeFile)
{
    const std::wstring texts[] = {std::wstring(200'000, L'a'), std::wstring(300'000, L'b')};
    EXPECT_EQ(SetText(m_key, L"Long", texts[0]), success);
    EXPECT_EQ(SetText(m_key, L"Last", L"still here"), success);
    for (int round = 0; round < 40; ++round) {
        const pid_t process = Start([&] {
            for (int i = 0;; ++i)
                SetText(m_key, L"Long", texts[i % 2]);
        });
        usleep(useconds_t(1000 + round * 337));
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
        const std::wstring text = GetText(m_key, L"Long");
        ASSERT_TRUE(text == texts[0] || text == texts[1]) << text.size();
        ASSERT_EQ(GetText(m_key, L"Last"), L"still here");
    }
    EXPECT_EQ(SetText(m_key, L"Long", L"and writable"), success); // the lock was released with its process
}

TEST_F(Registry, RunOnceValueStartsTheProgramOnce)
{
    HKEY key = nullptr;
    const wchar_t* const runOnce = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";
    ASSERT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, runOnce, KEY_WRITE, &key), success);
    EXPECT_EQ(SetText(key, L"Other", L"\\usr\\bin\\true"), success);
    EXPECT_EQ(SetText(key, L"Download Manager", L"\\opt\\old"), success);
    EXPECT_EQ(SetText(key, L"Download manager", L"\\opt\\My \"Tools\"\\$1;rm"), success);

    const std::string link = RegistryFolder() + "/runonce/download_20manager";
    const std::string entry = GetConfigFolder() + "/autostart/velnora-download_20manager.desktop";
    EXPECT_EQ(std::filesystem::read_symlink(link), "/opt/My \"Tools\"/$1;rm");
    std::string content;
    EXPECT_TRUE(ReadWholeFile(PathFromLocal(entry).c_str(), content));
    EXPECT_THAT(content, testing::HasSubstr("\nExec=\"" + link + "\"\n"));

    // A full disk takes nothing that is registered.
    rlimit files{};
    getrlimit(RLIMIT_FSIZE, &files);
    const rlimit none{0, files.rlim_max};
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &none);
    const LSTATUS same = SetText(key, L"Download manager", L"\\opt\\My \"Tools\"\\$1;rm");
    const LSTATUS changed = SetText(key, L"Other", L"\\usr\\bin\\false");
    setrlimit(RLIMIT_FSIZE, &files);
    signal(SIGXFSZ, handler);
    EXPECT_EQ(same, success);
    EXPECT_NE(changed, success);
    EXPECT_TRUE(std::filesystem::exists(entry));

    EXPECT_FALSE(TakeBackAutostart("/opt/My \"Tools\"/$1;rm"));
    EXPECT_EQ(GetText(key, L"Download Manager"), L"\\opt\\My \"Tools\"\\$1;rm");
    EXPECT_TRUE(TakeBackAutostart(link));
    EXPECT_EQ(GetText(key, L"Download Manager"), L"missing");
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::symlink_status(link)));
    EXPECT_FALSE(std::filesystem::exists(entry));

    const std::string other = GetConfigFolder() + "/autostart/velnora-other.desktop";
    EXPECT_TRUE(std::filesystem::exists(other));
    EXPECT_EQ(RegDeleteValueW(key, L"OTHER"), success);
    EXPECT_FALSE(std::filesystem::exists(other));
    RegCloseKey(key);
}

} // namespace
