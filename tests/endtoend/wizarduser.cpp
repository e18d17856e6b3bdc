#include "tests/endtoend/wizarduser.h"

#include <QDeadlineTimer>
#include <QThread>

#include <stdexcept>

namespace {

constexpr const char* PageNames[] = {"None",    "SelectMode", "Loading", "ListFailed", "Settings",
                                     "Running", "Paused",     "Failed",  "Done",       "Question"};
constexpr int PollInterval = 10; // milliseconds

constexpr QRgb Paper = qRgb(255, 255, 255);
constexpr QRgb Frame = qRgb(0, 104, 218);
constexpr QRgb Track = qRgb(195, 219, 234);
constexpr QRgb Bar = qRgb(12, 112, 184);

constexpr QPoint Margin(20, 300);
constexpr QPoint FramePoint(0, 300);
constexpr QRect StripEdge(121, 183, 662, 1); // above the percentage

bool HasInkAround(const QImage& window, QPoint point)
{
    constexpr int Reach = 8;
    for (int x = point.x() - Reach; x <= point.x() + Reach; ++x)
        if (window.pixel(x, point.y()) != Paper)
            return true;
    return false;
}

int CountInStrip(const QImage& window, QRgb color)
{
    int count = 0;
    for (int x = StripEdge.left(); x <= StripEdge.right(); ++x)
        count += window.pixel(x, StripEdge.y()) == color;
    return count;
}

Page Recognize(const QImage& window)
{
    const auto shows = [&](QPoint point) { return HasInkAround(window, point); };
    if (window.pixel(Margin) != Paper)
        return Page::None;
    if (window.pixel(FramePoint) != Frame) // a question fades the whole window
        return shows(Spot::Yes) ? Page::Question : Page::None;
    if (CountInStrip(window, Track) + CountInStrip(window, Bar) == StripEdge.width()) {
        if (shows(Spot::Back))
            return Page::Failed;
        if (shows(Spot::OpenFolder))
            return Page::Done;
        return shows(Spot::Stop) ? Page::Running : Page::Paused;
    }
    if (shows(Spot::Back))
        return shows(Spot::Download) ? Page::Settings : Page::ListFailed;
    return shows(Spot::AppliancePicture) ? Page::SelectMode : Page::Loading;
}

} // namespace

WizardUser::WizardUser(const VirtualScreen& screen, Desktop desktop)
    : m_screen(screen)
    , m_process(desktop == Desktop::X11 ? screen.Start(DOWNLOAD_MANAGER)
                                        : screen.Start("env", {"--unset=DISPLAY", DOWNLOAD_MANAGER}))
{
}

WizardUser::~WizardUser()
{
    m_process->kill();
    m_process->waitForFinished();
}

void WizardUser::Click(QPoint point) const
{
    constexpr QPoint Aside(3, 0);
    const QPoint place = Window.topLeft() + point + (++m_clicks % 2 ? Aside : -Aside);
    m_screen.Control(
        {"mousemove", QString::number(place.x()), QString::number(place.y()), "mousedown", "1", "mouseup", "1"});
}

void WizardUser::Press(const QStringList& keys) const
{
    AwaitFocus("getwindowpid", QByteArray::number(m_process->processId()));
    m_screen.Control(QStringList("key") + keys);
}

void WizardUser::Type(const std::string& text) const
{
    m_screen.Control({"type", "--delay", "1", QString::fromStdString(text)});
}

void WizardUser::OpenSettings() const
{
    Await(Page::SelectMode);
    Click(Spot::VirtualAppliance);
    Await(Page::Settings);
}

void WizardUser::EnterFolder(const std::string& folder) const
{
    Click(Spot::FolderBox);
    Press({"ctrl+a"});
    Type(folder);
}

void WizardUser::Await(Page page) const
{
    Await(PageNames[int(page)], [&] { return Recognize(m_screen.See(Window)) == page; });
}

void WizardUser::AwaitPercent(int percent) const
{
    Await(std::to_string(percent) + " %", [&] {
        const QImage window = m_screen.See(Window);
        return Recognize(window) == Page::Running && CountInStrip(window, Bar) * 100 / StripEdge.width() == percent;
    });
}

void WizardUser::Await(const std::string& what, const std::function<bool()>& condition) const
{
    // A sanitized program on a busy machine is slow to start.
    for (const QDeadlineTimer deadline(3 * Patience); !condition(); QThread::msleep(PollInterval)) {
        if (!deadline.hasExpired())
            continue;
        m_process->waitForFinished(0); // collects its output
        throw std::runtime_error("Waited in vain for " + what + "; the page is " +
                                 PageNames[int(Recognize(m_screen.See(Window)))] + "\n" +
                                 m_process->readAllStandardError().toStdString());
    }
}

void WizardUser::AwaitWindow(const std::string& title) const
{
    AwaitFocus("getwindowname", title.c_str());
}

int WizardUser::AwaitExitCode() const
{
    Await("the end", [&] { return m_process->state() == QProcess::NotRunning || m_process->waitForFinished(0); });
    // The sanitizers end a program with 1, as the user's close does.
    const QByteArray errors = m_process->readAllStandardError();
    if (m_process->exitStatus() != QProcess::NormalExit || errors.contains("Sanitizer") ||
        errors.contains("runtime error"))
        throw std::runtime_error("The program has crashed\n" + errors.toStdString());
    return m_process->exitCode();
}

// The window manager may hand over the keyboard after the window is painted.
void WizardUser::AwaitFocus(const char* property, const QByteArray& value) const
{
    Await("the keyboard focus of " + value.toStdString(), [&] {
        const std::unique_ptr<QProcess> query = m_screen.Start("xdotool", {"getwindowfocus", property});
        return query->waitForFinished(Patience) && query->readLine().trimmed() == value;
    });
}
