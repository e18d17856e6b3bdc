#include "platform/qt/display.h"

#include "platform/qt/x11.h"

#include <QCoreApplication>
#include <QDir>

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>

namespace QtLayer {

namespace {

constexpr int FailureCode = 255;

bool HasPlugin(const QString& name)
{
    QStringList folders{qEnvironmentVariable("QT_QPA_PLATFORM_PLUGIN_PATH")};
    for (const QString& folder : QCoreApplication::libraryPaths())
        folders.append(folder + "/platforms");
    const QStringList patterns{"libq" + name + ".so", "libq" + name + "-*.so"};
    return std::ranges::any_of(
        folders, [&](const QString& folder) { return !folder.isEmpty() && !QDir(folder).entryList(patterns).empty(); });
}

bool ReachesWayland()
{
    if (qEnvironmentVariableIsSet("WAYLAND_SOCKET"))
        return true;
    const QString name = qEnvironmentVariable("WAYLAND_DISPLAY");
    if (name.isEmpty())
        return false;
    const QByteArray path = QFile::encodeName(QDir(qEnvironmentVariable("XDG_RUNTIME_DIR")).filePath(name));
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    qstrncpy(address.sun_path, path.constData(), sizeof(address.sun_path));
    const int probe = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const bool reached = connect(probe, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0;
    close(probe);
    return reached;
}

void WriteMessage(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    if (type == QtFatalMsg || message.contains("connection broke"))
        EndProcessWithoutDisplay(qPrintable(message.section('\n', 0, 0)));
    std::fprintf(stderr, "%s\n", qPrintable(qFormatLogMessage(type, context, message)));
}

} // namespace

DisplayChoice ChooseDisplay()
{
    const QByteArray wish = qgetenv("QT_QPA_PLATFORM");
    for (const QByteArray& platform : (wish.isEmpty() ? QByteArray("xcb;wayland") : wish).split(';')) {
        const QString name = QString::fromLatin1(platform).section(':', 0, 0).toLower(); // options follow the colon
        if (!HasPlugin(name) || (name.startsWith("wayland") && !ReachesWayland()))
            continue;
        if (name != "xcb")
            return {platform, nullptr};
        if (std::shared_ptr<void> connection = ConnectToDisplay())
            return {platform, std::move(connection)};
    }
    return {};
}

void EndProcessWhenDisplayFails()
{
    qInstallMessageHandler(WriteMessage);
    // A write can be the first to find the connection closed. It must fail, so that Qt reports the lost display.
    signal(SIGPIPE, SIG_IGN);
}

void EndProcessWithoutDisplay(const char* reason)
{
    std::fprintf(stderr, "ERROR The display cannot be used: %s\n", reason);
    _exit(FailureCode);
}

} // namespace QtLayer
