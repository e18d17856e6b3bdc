#pragma once
// Starts the real program on a virtual screen and works its wizard. It tells the pages apart by their pixels alone.
//
//     WizardUser user(screen);
//     user.Await(Page::SelectMode);
//     user.Click(Spot::VirtualAppliance);
//     user.Await(Page::Settings);
//
// A wait that does not end throws std::runtime_error, which tells what the window shows instead.

#include "tests/support/virtualscreen.h"

#include <functional>
#include <string>

enum class Page { None, SelectMode, Loading, ListFailed, Settings, Running, Paused, Failed, Done, Question };

// Points count from the corner of the window.
namespace Spot {
constexpr QPoint VirtualAppliance(400, 350);
constexpr QPoint FolderBox(400, 290); // when there is one package
constexpr QPoint Back(177, 472);
constexpr QPoint Download(727, 472);
constexpr QPoint Retry = Download;
constexpr QPoint OpenFolder = Download;
constexpr QPoint Pause(177, 238);
constexpr QPoint Resume = Pause;
constexpr QPoint Stop(297, 238);
constexpr QPoint Close(843, 20);
constexpr QPoint Yes(488, 346);
constexpr QPoint No(608, 346);
constexpr QPoint AppliancePicture(170, 330);
} // namespace Spot

class WizardUser {
public:
    static constexpr QRect Window{208, 120, 864, 560}; // in the middle of the screen

    enum class Desktop { X11, Wayland }; // for Wayland, the caller runs a compositor that fills the screen

    explicit WizardUser(const VirtualScreen& screen, Desktop desktop = Desktop::X11);
    ~WizardUser(); // kills the program

    void Click(QPoint point) const;            // never so near the last click that the two make a double click
    void Press(const QStringList& keys) const; // "Tab", "ctrl+a"
    void Type(const std::string& text) const;
    void OpenSettings() const;
    void EnterFolder(const std::string& folder) const;

    void Await(Page page) const;
    void AwaitPercent(int percent) const; // of a running download
    // Returns when the window has the keyboard.
    void AwaitWindow(const std::string& title) const;
    void Await(const std::string& what, const std::function<bool()>& condition) const;
    int AwaitExitCode() const; // also throws after a crash or a sanitizer's report

    QProcess& Process() const { return *m_process; }

private:
    void AwaitFocus(const char* property, const QByteArray& value) const;

    const VirtualScreen& m_screen;
    const std::unique_ptr<QProcess> m_process;
    mutable int m_clicks = 0;
};
