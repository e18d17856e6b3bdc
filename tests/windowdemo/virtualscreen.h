#pragma once
// A screen that nobody sees, with a mouse and keyboard that obey the test.

#include <QImage>
#include <QProcess>

#include <memory>

constexpr int Patience = 20000; // milliseconds; the machine may be busy

class VirtualScreen {
public:
    enum class Company { WindowManager, Nobody }; // left by its last client, a screen without company ends

    // Throws std::runtime_error when one of the programs is missing.
    explicit VirtualScreen(Company company = Company::WindowManager);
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
