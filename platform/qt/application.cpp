#include "platform/qt/application.h"

#include "platform/neverdestroyed.h"
#include "platform/programicon.h"
#include "platform/qt/display.h"
#include "platform/qt/picturefile.h"
#include "platform/qt/surface.h"
#include "platform/qt/x11.h"

#include <QApplication>
#include <QIcon>
#include <QSessionManager>

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>
#include <mutex>
#include <string>

namespace QtLayer {

namespace {

bool hasDisplay = false;

// The session waits until its connection is closed. Exiting alone can take seconds: a thread that flushes a file ends
// only when the disk has answered.
void CloseConnections()
{
    const int nothing = open("/dev/null", O_RDWR | O_CLOEXEC);
    std::error_code ignored; // another thread may close the file meanwhile
    for (const std::filesystem::directory_entry& file : std::filesystem::directory_iterator("/proc/self/fd"))
        if (file.is_socket(ignored))
            dup2(nothing, std::stoi(file.path().filename())); // close would free the number for another thread's file
}

class Application final : public QApplication {
public:
    Application(int& count, char** arguments) : QApplication(count, arguments)
    {
        connect(this, &QGuiApplication::saveStateRequest, [](QSessionManager& session) {
            // The program itself decides whether it starts at the next login, and does not know the session's options.
            session.setRestartHint(QSessionManager::RestartNever);
        });
    }

protected:
    bool event(QEvent* event) override
    {
        // Qt would close all windows, which the program could not distinguish from the user closing them.
        if (event->type() == QEvent::Quit) {
            CloseConnections();
            _exit(0);
        }
        return QApplication::event(event);
    }
};

void StartApplication()
{
    const DisplayChoice display = ChooseDisplay();
    hasDisplay = !display.platform.isEmpty();
    EndProcessWhenDisplayFails();

    // Layouts use logical pixels. Apply the user's scale factor exactly, even a fractional one: rounded up, it would
    // make the window taller than many screens.
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);

    // Pass the platform as an argument, not in the environment, so that child processes do not inherit it.
    static char name[] = "DownloadManager";
    static char option[] = "-platform";
    static NeverDestroyed<QByteArray> platform(hasDisplay ? display.platform : "offscreen");
    static char* arguments[] = {name, option, platform->data(), nullptr};
    static int count = 3;
    new Application(count, arguments);
    QApplication::setQuitOnLastWindowClosed(false);
    WatchWindows();
}

} // namespace

void EnsureQtApplication()
{
    static std::once_flag started;
    std::call_once(started, [] {
        if (!qApp)
            StartApplication();
    });
}

bool HasDisplay()
{
    EnsureQtApplication();
    return hasDisplay;
}

} // namespace QtLayer

void SetProgramIcon(std::span<const std::byte> pngFile)
{
    QtLayer::EnsureQtApplication();
    QImage picture = QtLayer::DecodePicture(pngFile);
    picture.setDevicePixelRatio(1); // the desktop chooses the icon's size
    if (!picture.isNull())
        QApplication::setWindowIcon(QPixmap::fromImage(std::move(picture)));
}
