#include "tests/support/virtualscreen.h"

#include <xcb/xcb.h>

#include <cstdlib>
#include <cstring>
#include <iostream>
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
    if (!process.waitForFinished(Patience)) {
        process.kill();
        process.waitForFinished();
    }
}

// Returns how a process ended and all that it wrote.
std::string Report(QProcess& process)
{
    if (process.program().isEmpty())
        return {};
    return "\n" + process.program().toStdString() + ": " + process.errorString().toStdString() + ", exit code " +
           std::to_string(process.exitCode()) + "\n" + process.readAllStandardOutput().toStdString() +
           process.readAllStandardError().toStdString();
}

} // namespace

VirtualScreen::VirtualScreen(Company company) : m_environment(QProcessEnvironment::systemEnvironment())
{
    // The settings of the developer's own screen do not apply here.
    for (const char* const choice : {"QT_QPA_PLATFORM", "QT_SCALE_FACTOR", "QT_SCREEN_SCALE_FACTORS", "QT_FONT_DPI"})
        m_environment.remove(choice);
    constexpr int Attempts = 3; // a busy machine may fail to start them, which is no fault of the program under test
    for (int attempt = 1; !TurnOn(company); ++attempt) {
        TurnOff();
        const std::string report = "The virtual screen does not come up" + Report(m_server) + Report(m_windowManager);
        if (attempt == Attempts)
            throw std::runtime_error(report);
        std::cerr << report << std::endl;
    }
}

VirtualScreen::~VirtualScreen()
{
    TurnOff();
}

bool VirtualScreen::TurnOn(Company company)
{
    // The server picks a free display and writes its number once it is ready. With "-r" a key does not repeat when
    // a busy machine releases it late. A server that resets after its last client also drops one that is just
    // connecting.
    m_server.start("Xvfb", {"-displayfd", "1", "-screen", "0", "1280x800x24", "-nolisten", "tcp", "-r",
                            company == Company::None ? "-terminate" : "-noreset"});
    if (!m_server.waitForReadyRead(Patience))
        return false;
    m_environment.insert("DISPLAY", ":" + m_server.readLine().trimmed());
    if (company == Company::None)
        return true;

    // The window manager runs the command once it has taken its place.
    m_windowManager.setProcessEnvironment(m_environment);
    m_windowManager.start("openbox", {"--startup", "echo manages windows"});
    while (!m_windowManager.peek(m_windowManager.bytesAvailable()).contains("manages windows"))
        if (!m_windowManager.waitForReadyRead(Patience))
            return false;
    return true;
}

void VirtualScreen::TurnOff()
{
    Stop(m_windowManager);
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
