#include "platform/qt/application.h"

#include "platform/qt/surface.h"
#include "platform/qt/x11.h"

#include <QApplication>

#include <mutex>

namespace QtLayer {

namespace {

bool hasDisplay = false;

void StartApplication()
{
    const bool userChose = qEnvironmentVariableIsSet("QT_QPA_PLATFORM");
    const std::shared_ptr<void> connection = userChose ? nullptr : ConnectToDisplay();
    hasDisplay = userChose || connection;

    // Layouts count in pixels of an ordinary screen. On a finer one the user's own scale holds, one and a half as well:
    // rounded up, the window would be higher than many screens are.
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);

    // Not through the environment: programs that this one starts choose for themselves.
    static char name[] = "DownloadManager";
    static char option[] = "-platform";
    static char screen[] = "xcb";
    static char noScreen[] = "offscreen";
    static char* arguments[] = {name, option, hasDisplay ? screen : noScreen, nullptr};
    static int count = userChose ? 1 : 3;
    new QApplication(count, arguments);
    QApplication::setQuitOnLastWindowClosed(false);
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
