#include "platform/qt/application.h"

#include "platform/neverdestroyed.h"
#include "platform/programicon.h"
#include "platform/qt/display.h"
#include "platform/qt/surface.h"

#include <QApplication>
#include <QIcon>

#include <mutex>

namespace QtLayer {

namespace {

bool hasDisplay = false;

// When the desktop's session ends, Qt closes all windows, and the program could not tell that from the user's close.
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

    // Layouts count in pixels of an ordinary screen. On a finer one the user's own scale holds, one and a half as well:
    // rounded up, the window would be higher than many screens are.
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);

    // Not through the environment: programs that this one starts choose for themselves.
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
    QPixmap picture;
    if (picture.loadFromData(reinterpret_cast<const uchar*>(pngFile.data()), uint(pngFile.size()), "PNG"))
        QApplication::setWindowIcon(picture);
}
