#include "tests/support/virtualscreen.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace {

void Require(bool fulfilled, const QString& what)
{
    if (!fulfilled)
        throw std::runtime_error(what.toStdString());
}

void Stop(QProcess& process)
{
    process.terminate();
    if (!process.waitForFinished(Patience))
        process.kill();
}

} // namespace

VirtualScreen::VirtualScreen(Company company) : m_environment(QProcessEnvironment::systemEnvironment())
{
    // The server picks a free display and writes its number once it is ready. With "-r" a key does not repeat when
    // a busy machine releases it late.
    QStringList arguments = {"-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp", "-r"};
    if (company == Company::None)
        arguments.append("-terminate");
    m_server.start("Xvfb", arguments);
    Require(m_server.waitForReadyRead(Patience), "Xvfb does not start: " + m_server.errorString());
    m_environment.insert("DISPLAY", ":" + m_server.readLine().trimmed());
    // The settings of the developer's own screen do not apply here.
    for (const char* const choice : {"QT_QPA_PLATFORM", "QT_SCALE_FACTOR", "QT_SCREEN_SCALE_FACTORS", "QT_FONT_DPI"})
        m_environment.remove(choice);
    if (company == Company::None)
        return;
    m_windowManager = Start("openbox");
    // It is there when it has taken its place.
    for (int attempt = 0; attempt < Patience / 50; ++attempt) {
        QProcess ask;
        ask.setProcessEnvironment(m_environment);
        ask.start("xdotool", {"get_desktop"});
        Require(ask.waitForFinished(Patience), "xdotool does not run: " + ask.errorString());
        if (ask.exitCode() == 0)
            return;
        m_windowManager->waitForFinished(50);
    }
    Require(false, "openbox does not get ready");
}

VirtualScreen::~VirtualScreen()
{
    if (m_windowManager)
        Stop(*m_windowManager);
    Stop(m_server);
}

std::unique_ptr<QProcess> VirtualScreen::Start(const QString& program, const QStringList& arguments) const
{
    auto process = std::make_unique<QProcess>();
    process->setProcessEnvironment(m_environment);
    process->start(program, arguments);
    Require(process->waitForStarted(Patience), program + " does not start: " + process->errorString());
    return process;
}

void VirtualScreen::Control(const QStringList& arguments) const
{
    QProcess tool;
    tool.setProcessEnvironment(m_environment);
    tool.start("xdotool", arguments);
    Require(tool.waitForFinished(Patience) && tool.exitCode() == 0, "xdotool " + arguments.join(' ') + " fails");
}

QImage VirtualScreen::See(QRect area) const
{
    const QByteArray display = m_environment.value("DISPLAY").toLocal8Bit();
    xcb_connection_t* const connection = xcb_connect(display.constData(), nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    const auto cookie = xcb_get_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, root, int16_t(area.x()), int16_t(area.y()),
                                      uint16_t(area.width()), uint16_t(area.height()), ~0u);
    const std::unique_ptr<xcb_get_image_reply_t, decltype(&std::free)> reply(
        xcb_get_image_reply(connection, cookie, nullptr), std::free);
    QImage image(area.size(), QImage::Format_RGB32);
    if (reply && xcb_get_image_data_length(reply.get()) == image.sizeInBytes())
        std::memcpy(image.bits(), xcb_get_image_data(reply.get()), size_t(image.sizeInBytes()));
    else
        image = {};
    xcb_disconnect(connection);
    return image;
}
