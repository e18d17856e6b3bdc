#pragma once
// A screen that nobody sees, with a window manager and a mouse and keyboard that obey the test.

#include <QImage>
#include <QProcess>

#include <memory>

class VirtualScreen {
public:
    VirtualScreen(); // throws std::runtime_error when one of the programs is missing
    ~VirtualScreen();

    // A program on this screen. What it writes is read by the test.
    std::unique_ptr<QProcess> Start(const QString& program) const;
    void Control(const QStringList& arguments) const; // xdotool
    QImage See(QRect area) const;

private:
    QProcessEnvironment m_environment;
    QProcess m_server;
    std::unique_ptr<QProcess> m_windowManager;
};
