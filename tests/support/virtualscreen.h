#pragma once
// A screen in memory, with a mouse and a keyboard that the test controls.

#include <QImage>
#include <QProcess>

#include <memory>

constexpr int Patience = 20000; // milliseconds; the machine may be busy

class VirtualScreen {
public:
    enum class Company { WindowManager, None }; // without a window manager, the server ends with its last client

    // Throws std::runtime_error, with what the server and the window manager wrote, when they do not start.
    explicit VirtualScreen(Company company = Company::WindowManager);
    ~VirtualScreen();

    void SetVariable(const QString& name, const QString& value) { m_environment.insert(name, value); }
    // Starts a program on this screen, with the variables set so far. The caller reads its output.
    std::unique_ptr<QProcess> Start(const QString& program, const QStringList& arguments = {}) const;
    void Control(const QStringList& arguments) const; // xdotool
    QImage See(QRect area) const;

private:
    bool TurnOn(Company company);
    void TurnOff();

    QProcessEnvironment m_environment;
    QProcess m_server;
    QProcess m_windowManager;
};
