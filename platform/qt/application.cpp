#include "platform/qt/application.h"

#include "platform/neverdestroyed.h"
#include "platform/programicon.h"
#include "platform/qt/display.h"
#include "platform/qt/picturefile.h"
#include "platform/qt/surface.h"

#include <QApplication>
#include <QIcon>

#include <mutex>

namespace QtLayer {

namespace {

bool hasDisplay = false;

// Ignores QEvent::Quit. At the end of a desktop session Qt would close all windows, which the program could not
// distinguish from the user closing them.
class Application final : public QApplication {
public:
    using QApplication::QApplication;

    bool event(QEvent* event) override { return event->type() == QEvent::Quit || QApplication::event(event); }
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
