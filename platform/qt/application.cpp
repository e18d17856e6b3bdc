#include "platform/qt/application.h"

#include "platform/qt/surface.h"
#include "platform/qt/x11.h"

#include <QApplication>

#include <mutex>

namespace {

bool hasDisplay = false;

void StartApplication()
{
    hasDisplay = qEnvironmentVariableIsSet("QT_QPA_PLATFORM") || IsDisplayReachable();
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", hasDisplay ? "xcb" : "offscreen");

    // Layouts count in pixels of an ordinary screen. On a finer one each of them becomes 2 x 2 or more: whole numbers,
    // or edges would blur.
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::Round);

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
