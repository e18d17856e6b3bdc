#include "platform/shell.h"

#include "platform/console.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "platform/proxy.h"
#include "platform/text.h"
#include "platform/url.h"
#include "tests/support/argumentrecorder.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

namespace {

// A fake desktop: programs in a folder at the front of the search path, each of which records its arguments.
class Desktop : public testing::Test {
protected:
    Desktop() : m_folder(LocalPath(GetTempFolder()) + "desktop"), m_searchPath(getenv("PATH"))
    {
        std::filesystem::remove_all(m_folder);
        std::filesystem::create_directory(m_folder);
        setenv("PATH", (m_folder + ":" + m_searchPath).c_str(), 1);
    }
    ~Desktop() override
    {
        setenv("PATH", m_searchPath.c_str(), 1);
        for (const wchar_t* name : {L"XDG_CURRENT_DESKTOP", L"http_proxy", L"https_proxy", L"all_proxy", L"no_proxy"})
            SetEnvironmentVariableW(name, nullptr);
    }

    void AddProgram(const std::string& name, const std::string& script) const
    {
        const std::string path = m_folder + "/" + name;
        std::ofstream(path) << "#!/bin/sh\n" << script << "\n";
        chmod(path.c_str(), 0700);
    }

    void AddRecorder(const std::string& name, int exitCode = 0) const
    {
        MakeArgumentRecorder(m_folder + "/" + name, exitCode);
    }

    std::string ArgumentsOf(const std::string& name) const { return TakeRecordedArguments(m_folder + "/" + name); }

    const std::string m_folder;
    const std::string m_searchPath;
};

TEST_F(Desktop, OpensAddressesAndFilesWithoutAShell)
{
    AddRecorder("xdg-open");
    EXPECT_TRUE(ShellExecuteW(L"open", L"https://host.example/a?b=$(id)&c='d e'", nullptr));
    EXPECT_EQ(ArgumentsOf("xdg-open"), "[https://host.example/a?b=$(id)&c='d e']");

    const std::string file = m_folder + "/-x; gr\xFC\xDF.txt"; // named in another encoding
    std::ofstream(file) << "text";
    for (const wchar_t* byDefault : {static_cast<const wchar_t*>(nullptr), L""}) {
        EXPECT_TRUE(ShellExecuteW(byDefault, PathFromLocal(file).c_str(), nullptr));
        EXPECT_EQ(ArgumentsOf("xdg-open"), "[" + file + "]");
    }

    EXPECT_FALSE(ShellExecuteW(L"open", L"\\missing\\file", nullptr));
    EXPECT_FALSE(ShellExecuteW(L"open", L"", nullptr));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);

    // Without a desktop, the error must not claim that the file is missing.
    setenv("PATH", "/", 1);
    EXPECT_FALSE(ShellExecuteW(L"open", PathFromLocal(file).c_str(), nullptr));
    EXPECT_EQ(GetLastError(), ERROR_NO_ASSOCIATION);
}

TEST_F(Desktop, StartsProgramsWithSplitParameters)
{
    AddRecorder("browser");
    const std::wstring program = L"\"" + PathFromLocal(m_folder + "/browser") + L"\"";
    EXPECT_TRUE(ShellExecuteW(L"open", program.c_str(), L"--new \"https://host.example/a b\""));
    EXPECT_EQ(ArgumentsOf("browser"), "[--new][https://host.example/a b]");
    EXPECT_FALSE(ShellExecuteW(L"open", L"missing-browser", L"x"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(Desktop, ShowsAFileSelectedOrElseItsFolder)
{
    AddRecorder("dbus-send");
    AddRecorder("xdg-open");
    const std::string file = m_folder + "/My image,1.iso";
    std::ofstream(file) << "image";
    const std::wstring path = PathFromLocal(file);
    EXPECT_TRUE(ShellExecuteW(L"explore", path.c_str(), nullptr));
    EXPECT_NE(ArgumentsOf("dbus-send").find("[array:string:file://" + m_folder + "/My%20image%2C1.iso]"),
              std::string::npos);

    AddRecorder("dbus-send", 1);
    EXPECT_TRUE(ShellExecuteW(L"explore", path.c_str(), nullptr));
    EXPECT_EQ(ArgumentsOf("xdg-open"), "[" + m_folder + "/]");

    // A file manager that is slow to start does not block the caller.
    const std::string marker = m_folder + "/marker";
    AddProgram("dbus-send", "sleep 2; : > '" + marker + "'");
    EXPECT_TRUE(ShellExecuteW(L"explore", path.c_str(), nullptr));
    EXPECT_FALSE(std::filesystem::exists(marker));

    // A folder is opened, not shown in the one above.
    EXPECT_TRUE(ShellExecuteW(L"explore", PathFromLocal(m_folder).c_str(), nullptr));
    EXPECT_EQ(ArgumentsOf("xdg-open"), "[" + m_folder + "]");
}

TEST_F(Desktop, ProgramsThatFailGiveNoResult)
{
    std::string output;
    EXPECT_TRUE(RunProgram(L"printf", {L"%s", L"a b"}, output));
    EXPECT_EQ(output, "a b");
    EXPECT_FALSE(RunProgram(L"false", {}, output));
    EXPECT_FALSE(RunProgram(L"missing-program", {}, output));
}

TEST_F(Desktop, DownloadsFolderIsTheConfiguredOneAndIsMade)
{
    const std::string home = getenv("HOME");
    std::wstring folder;
    ASSERT_EQ(GetDownloadsFolder(folder), S_OK);
    EXPECT_EQ(LocalPath(folder), home + "/Downloads");

    std::ofstream(GetConfigFolder() + "/user-dirs.dirs")
        << "# comment\nXDG_DESKTOP_DIR=\"$HOME/Desktop\"\nXDG_DOWNLOAD_DIR=\"$HOME/Meine \\\"Dateien\\\"/neu/\"\n";
    ASSERT_EQ(GetDownloadsFolder(folder), S_OK);
    EXPECT_EQ(LocalPath(folder), home + "/Meine \"Dateien\"/neu");
    EXPECT_TRUE(std::filesystem::is_directory(LocalPath(folder)));
    std::filesystem::remove(GetConfigFolder() + "/user-dirs.dirs");
}

TEST_F(Desktop, ProxyIsTheOneOfTheDesktop)
{
    ProxyConfiguration proxy;
    SetEnvironmentVariableW(L"http_proxy", L"http://ignored:1");
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"GNOME");
    AddProgram("gsettings", "cat <<END\n"
                            "org.gnome.system.proxy mode 'manual'\n"
                            "org.gnome.system.proxy ignore-hosts ['localhost', '127.0.0.0/8']\n"
                            "org.gnome.system.proxy.http host 'proxy.example'\n"
                            "org.gnome.system.proxy.http port 8080\n"
                            "org.gnome.system.proxy.http use-authentication true\n"
                            "org.gnome.system.proxy.http authentication-user 'me'\n"
                            "org.gnome.system.proxy.http authentication-password \"it's;a=b@%\"\n"
                            "org.gnome.system.proxy.https host ''\n"
                            "org.gnome.system.proxy.https port 0\n"
                            "END");
    ASSERT_TRUE(GetUserProxyConfiguration(proxy));
    EXPECT_EQ(proxy.http, L"me:it's;a=b%40%25@proxy.example:8080");
    EXPECT_EQ(proxy.https, proxy.http);
    EXPECT_EQ(proxy.proxyBypass, L"localhost;127.0.0.0/8");

    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
    std::ofstream(GetConfigFolder() + "/kioslaverc")
        << "[Proxy Settings]\nProxyType=1\nhttpProxy=http://a.example 1\nhttpsProxy=http://b.example:2/\n";
    ASSERT_TRUE(GetUserProxyConfiguration(proxy));
    EXPECT_EQ(proxy.http, L"a.example:1");
    EXPECT_EQ(proxy.https, L"b.example:2");
}

TEST_F(Desktop, ASocksProxyIsNotForgotten)
{
    ProxyConfiguration proxy;
    const auto expect = [&](const wchar_t* http, const wchar_t* https) {
        ASSERT_TRUE(GetUserProxyConfiguration(proxy));
        EXPECT_EQ(proxy.http, http);
        EXPECT_EQ(proxy.https, https);
    };
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"GNOME");
    AddProgram("gsettings", "cat <<END\n"
                            "org.gnome.system.proxy mode 'manual'\n"
                            "org.gnome.system.proxy.http host ''\n"
                            "org.gnome.system.proxy.https host 'b'\n"
                            "org.gnome.system.proxy.https port 2\n"
                            "org.gnome.system.proxy.socks host 'c'\n"
                            "org.gnome.system.proxy.socks port 3\n"
                            "END");
    expect(L"socks://c:3", L"b:2");

    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", L"KDE");
    for (const char* entry : {"c 3", "socks://c 3"}) {
        std::ofstream(GetConfigFolder() + "/kioslaverc") << "[Proxy Settings]\nProxyType=1\nsocksProxy=" << entry;
        expect(L"socks://c:3", L"socks://c:3");
    }

    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
    SetEnvironmentVariableW(L"ALL_PROXY", L"socks5h://c:3/");
    expect(L"socks://c:3", L"socks://c:3");
    SetEnvironmentVariableW(L"http_proxy", L"socks.example:1");
    expect(L"socks.example:1", L"socks://c:3");
}

TEST_F(Desktop, ProxyIsTheOneOfTheEnvironmentWhenTheDesktopHasNone)
{
    SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", nullptr);
    SetEnvironmentVariableW(L"http_proxy", L"");
    SetEnvironmentVariableW(L"https_proxy", L"http://me:a;b=c@proxy:1/");
    SetEnvironmentVariableW(L"no_proxy", L"Inside.example, .lan,10.1.2.3");
    ProxyConfiguration proxy;
    ASSERT_TRUE(GetUserProxyConfiguration(proxy));
    EXPECT_EQ(proxy.http, L"");
    EXPECT_EQ(proxy.https, L"me:a;b=c@proxy:1");
    for (const wchar_t* host :
         {L"inside.example", L"a.inside.example", L"a.lan", L"10.1.2.3", L"localhost", L"127.0.0.2"})
        EXPECT_TRUE(proxy.IsDirectHost(host)) << host;
    for (const wchar_t* host : {L"notinside.example", L"example", L"plan", L"110.1.2.3", L"127.example"})
        EXPECT_FALSE(proxy.IsDirectHost(host)) << host;

    SetEnvironmentVariableW(L"HTTP_PROXY", L"http://from-a-request-header:1");
    ASSERT_TRUE(GetUserProxyConfiguration(proxy));
    EXPECT_EQ(proxy.http, L"");
}

TEST_F(Desktop, ProxyIsTheOneOfTheEnvironmentWhenTheDesktopHasNoneThatCanBeUsed)
{
    SetEnvironmentVariableW(L"https_proxy", L"http://proxy:1/");
    const auto expectEnvironment = [](const wchar_t* desktop, const wchar_t* http) {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", desktop);
        ProxyConfiguration proxy;
        ASSERT_TRUE(GetUserProxyConfiguration(proxy)) << GetLastError();
        EXPECT_EQ(proxy.https, L"proxy:1");
        EXPECT_EQ(proxy.http, http);
    };
    std::filesystem::remove(GetConfigFolder() + "/kioslaverc");
    expectEnvironment(L"KDE", L"");
    for (const char* automatic : {"2\nProxy Config Script=http://wpad/wpad.dat", "3"}) {
        std::ofstream(GetConfigFolder() + "/kioslaverc") << "[Proxy Settings]\nProxyType=" << automatic;
        expectEnvironment(L"KDE", L"");
    }
    std::ofstream(GetConfigFolder() + "/kioslaverc") << "[Proxy Settings]\nProxyType=1\nsocksProxy=c 3";
    expectEnvironment(L"KDE", L"socks://c:3"); // no variable replaces this one, and nothing may go past it

    for (const char* url : {"", "http://wpad/wpad.dat"}) {
        AddProgram("gsettings", "echo \"org.gnome.system.proxy mode 'auto'\"\n"
                                "echo \"org.gnome.system.proxy autoconfig-url '" +
                                    std::string(url) + "'\"");
        expectEnvironment(L"ubuntu:GNOME", L"");
    }
    AddProgram("gsettings", "exit 1"); // as without GNOME's settings
    expectEnvironment(L"XFCE", L"");
    setenv("PATH", "/", 1);
    expectEnvironment(L"GNOME", L"");
}

TEST_F(Desktop, ProxySettingsThatCannotBeReadAreAFailure)
{
    SetEnvironmentVariableW(L"http_proxy", L"http://ignored:1");
    const auto expectError = [](const wchar_t* desktop, DWORD error) {
        SetEnvironmentVariableW(L"XDG_CURRENT_DESKTOP", desktop);
        ProxyConfiguration proxy;
        EXPECT_FALSE(GetUserProxyConfiguration(proxy));
        EXPECT_EQ(GetLastError(), error);
    };
    AddProgram("gsettings", "exit 1");
    expectError(L"GNOME", ERROR_GEN_FAILURE);
    AddProgram("gsettings", "echo \"org.gnome.system.proxy mode 'new'\"");
    expectError(L"GNOME", ERROR_INVALID_DATA);
    AddProgram("gsettings", "exec sleep 60");
    expectError(L"XFCE", ERROR_TIMEOUT);

    const std::string file = GetConfigFolder() + "/kioslaverc";
    std::ofstream(file) << "[Proxy Settings]\nProxyType=new\n";
    expectError(L"KDE", ERROR_INVALID_DATA);
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    expectError(L"KDE", ERROR_ACCESS_DENIED);
    std::filesystem::remove(file);
}

TEST(Network, EscapedNamesComeBack)
{
    const std::pair<std::wstring_view, std::wstring_view> cases[] = {
        {L"https://host/a?b=c&d#e", L"https://host/a?b=c&d#e"},
        {L"a b\tc\"d", L"a%20b%09c%22d"},
        {L"Gr\u00FC\u00DFe\U0001F600", L"Gr%C3%BC%C3%9Fe%F0%9F%98%80"},
        {L"100% sure", L"100%25%20sure"},
        {L"%", L"%25"}};
    for (const auto& [plain, escaped] : cases) {
        EXPECT_EQ(EscapeUrlText(plain), escaped);
        EXPECT_EQ(EscapeUrlText(escaped), escaped);
        EXPECT_EQ(UnescapeUrlText(escaped), plain);
    }
    EXPECT_EQ(UnescapeUrlText(L"a%00b%2"), L"a%00b%2");
}

// Replaces standard output with a pipe.
class Console : public testing::Test {
protected:
    Console() : m_output(dup(STDOUT_FILENO))
    {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        m_reader = ends[0];
        dup2(ends[1], STDOUT_FILENO);
        close(ends[1]);
    }
    ~Console() override { Restore(); }

    void Restore()
    {
        if (m_output >= 0) {
            dup2(m_output, STDOUT_FILENO);
            close(m_output);
        }
        m_output = -1;
    }

    int m_reader = -1;
    int m_output;
};

TEST_F(Console, LongTextArrivesWholeThroughANonBlockingPipe)
{
    fcntl(STDOUT_FILENO, F_SETFL, O_NONBLOCK);
    std::string received;
    std::thread reader([&] {
        char buffer[1000];
        for (ssize_t size; (size = read(m_reader, buffer, sizeof(buffer))) > 0;)
            received.append(buffer, size_t(size));
    });
    const std::wstring text(300'000, L'\u20AC');
    const BOOL written = WriteConsoleText(text);
    Restore();
    reader.join();
    close(m_reader);
    EXPECT_TRUE(written);
    EXPECT_EQ(received, Utf8FromWide(text));
}

TEST_F(Console, AClosedReaderFailsTheWriteButNotTheProcess)
{
    close(m_reader);
    const BOOL written = WriteConsoleText(L"nobody reads this");
    const DWORD error = GetLastError();
    Restore();
    EXPECT_FALSE(written);
    EXPECT_EQ(error, ERROR_BROKEN_PIPE);
}

} // namespace
