#include "platform/qt/application.h"

#include "platform/qt/surface.h"
#include "platform/qt/x11.h"

#include <QApplication>

#include <mutex>

namespace {

bool hasDisplay = false;

void StartApplication()
{
    // Windows are placed and drawn in the pixels of the screen.
    qputenv("QT_ENABLE_HIGHDPI_SCALING", "0");
    qunsetenv("QT_SCALE_FACTOR");
    qunsetenv("QT_SCREEN_SCALE_FACTORS");
    hasDisplay = qEnvironmentVariableIsSet("QT_QPA_PLATFORM") || IsDisplayReachable();
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", hasDisplay ? "xcb" : "offscreen");

    static int count = 1;
    static char name[] = "DownloadManager";
    static char* arguments[] = {name, nullptr};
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
