// Programs that cannot reach a display, and programs that must not try to.

#include <gtest/gtest.h>

#include <QProcess>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <atomic>
#include <cstddef>
#include <string>
#include <thread>

namespace {

// A fake display that counts connections and closes them.
class ClosedDisplay {
public:
    ClosedDisplay() : m_socket(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0))
    {
        // A leading null character makes it an abstract socket, which clients try first.
        const std::string name = "/tmp/.X11-unix/X" + std::to_string(m_number);
        sockaddr_un address{};
        address.sun_family = AF_UNIX;
        name.copy(address.sun_path + 1, sizeof(address.sun_path) - 1);
        const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + name.size());
        EXPECT_EQ(bind(m_socket, reinterpret_cast<const sockaddr*>(&address), size), 0);
        EXPECT_EQ(listen(m_socket, 5), 0);
        m_doorman = std::thread([this] {
            for (int visitor = 0; (visitor = accept(m_socket, nullptr, nullptr)) >= 0; close(visitor))
                ++m_visitors;
        });
    }
    ~ClosedDisplay()
    {
        shutdown(m_socket, SHUT_RDWR);
        m_doorman.join();
        close(m_socket);
    }

    QString Name() const { return ":" + QString::number(m_number); }
    int Visitors() const { return m_visitors; }

private:
    const int m_number = 10000 + getpid() % 50000;
    const int m_socket;
    std::atomic<int> m_visitors = 0;
    std::thread m_doorman;
};

struct Result {
    int exitCode;
    std::string errors;
};

Result RunProgramOn(const QString& program, const QStringList& arguments, const QString& display,
                    const QString& platform = {})
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.remove("WAYLAND_DISPLAY");
    environment.insert("QT_QPA_PLATFORM", platform);
    environment.insert("DISPLAY", display);
    QProcess process;
    process.setProcessEnvironment(environment);
    process.start(program, arguments);
    EXPECT_TRUE(process.waitForFinished()) << process.errorString().toStdString();
    EXPECT_EQ(process.exitStatus(), QProcess::NormalExit);
    return {process.exitCode(), process.readAllStandardError().toStdString()};
}

TEST(NoDisplay, AWindowFailsWithAClearError)
{
    const std::pair<const char*, const char*> cases[] = {
        {"", ""}, {":9876", ""}, {":9876", "xcb"}, {"", "wayland;xcb"}, {"", "unknown"}};
    for (const auto& [display, platform] : cases) {
        const Result result = RunProgramOn(WINDOW_DEMO, {}, display, platform);
        EXPECT_EQ(result.exitCode, 1);
        EXPECT_TRUE(result.errors.starts_with("There is no window: error 1459. There is no screen")) << result.errors;
    }
}

TEST(NoDisplay, AConsoleRunDoesNotLookForOne)
{
    const ClosedDisplay display;
    RunProgramOn(DOWNLOAD_MANAGER, {"-?"}, display.Name());
    EXPECT_EQ(display.Visitors(), 0);
    RunProgramOn(WINDOW_DEMO, {}, display.Name());
    EXPECT_GT(display.Visitors(), 0) << "the display would have noticed";
}

} // namespace
