// How fast and how small the real program is, on a virtual screen. Each time is measured turn by turn with its
// reference, and the medians are compared. Fails when a limit is exceeded. A number sets the rounds.

#include "tests/endtoend/wizarduser.h"
#include "tests/samplesite/samplepackage.h"
#include "tests/samplesite/samplesite.h"

#include <QFile>
#include <QTemporaryDir>

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <stdexcept>
#include <thread>

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr QPoint BareWindowHeader(600, 80); // on the screen
constexpr int StartsPerRound = 5;

double MillisecondsSince(Clock::time_point start)
{
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

class Samples {
public:
    void Add(double value) { m_values.insert(std::ranges::upper_bound(m_values, value), value); }
    double Median() const { return m_values.at(m_values.size() / 2); }
    double Most() const { return m_values.back(); }

private:
    std::vector<double> m_values;
};

double PeakMebibytes(const QProcess& process)
{
    QFile status(QString("/proc/%1/status").arg(process.processId()));
    status.open(QIODevice::ReadOnly);
    const QByteArrayList words = status.readAll().simplified().split(' ');
    return words.at(words.indexOf("VmHWM:") + 1).toDouble() / 1024;
}

double ProcessorMilliseconds(const QProcess& process)
{
    clockid_t clock{};
    timespec time{};
    if (clock_getcpuclockid(pid_t(process.processId()), &clock) != 0 || clock_gettime(clock, &time) != 0)
        throw std::runtime_error("the program has ended");
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

class WizardBenchmark {
public:
    explicit WizardBenchmark(int rounds) : m_rounds(rounds)
    {
        MakeSamplePackage(m_root / "site", m_package);
        MakePackageList(m_root / "site", {m_package});
        m_screen.SetVariable("GS_WebConfig_BaseURL", m_site.GetAddress().c_str());
        for (const char* variable : {"HOME", "TMPDIR", "XDG_CONFIG_HOME", "VELNORA_LOCK_FOLDER"})
            m_screen.SetVariable(variable, m_folder.path());
    }

    bool Run()
    {
        MeasureStarts();
        MeasureDownloads();
        MeasureIdling();
        MeasureReactions();
        return m_passed;
    }

private:
    void Report(const char* name, double value, double limit, const char* unit)
    {
        std::printf("%-44s %8.2f %-5s (at most %g)%s\n", name, value, unit, limit, value <= limit ? "" : "  EXCEEDED");
        m_passed = m_passed && value <= limit;
    }

    // The empty screen is black, and so is a window until it is painted.
    void AwaitPixel(QPoint point, bool painted) const
    {
        const Clock::time_point start = Clock::now();
        for (;; std::this_thread::sleep_for(1ms)) {
            const QRgb color = m_screen.See({point, QSize(1, 1)}).pixel(0, 0);
            if (painted ? qGray(color) > 0 && qGray(color) < 255 : qGray(color) == 0)
                return;
            if (MillisecondsSince(start) > Patience)
                throw std::runtime_error("the window does not come or go");
        }
    }

    double TimeFirstPaint(const QString& program, QPoint coloredPoint) const
    {
        const Clock::time_point start = Clock::now();
        const std::unique_ptr<QProcess> process = m_screen.Start(program);
        AwaitPixel(coloredPoint, true);
        const double time = MillisecondsSince(start);
        process->kill();
        process->waitForFinished();
        AwaitPixel(coloredPoint, false);
        return time;
    }

    double TimeConsole(const QStringList& arguments, int exitCode) const
    {
        const Clock::time_point start = Clock::now();
        const std::unique_ptr<QProcess> process = m_screen.Start(DOWNLOAD_MANAGER, arguments);
        if (!process->waitForFinished(-1) || process->exitCode() != exitCode)
            throw std::runtime_error(process->readAllStandardError().toStdString());
        return MillisecondsSince(start);
    }

    void MeasureStarts()
    {
        Samples bare;
        Samples wizard;
        Samples console;
        for (int start = 0; start < m_rounds * StartsPerRound; ++start) {
            bare.Add(TimeFirstPaint(WINDOW_BENCHMARK, BareWindowHeader));
            wizard.Add(TimeFirstPaint(DOWNLOAD_MANAGER, WizardUser::Window.topLeft() + Spot::AppliancePicture));
            console.Add(TimeConsole({"-?"}, 255));
        }
        std::printf("first paint: bare window %.1f ms, wizard %.1f ms\n", bare.Median(), wizard.Median());
        Report("first page against the bare window", wizard.Median() / bare.Median(), 1.4, "times");
        Report("console from start to end, without work", console.Median(), 30, "ms");
    }

    void EmptyTarget() const
    {
        fs::remove_all(m_target);
        fs::create_directory(m_target);
        sync(); // or the next download would wait for the last one's writes
    }

    void MeasureDownloads()
    {
        Samples console;
        Samples wizard;
        Samples memory;
        for (int round = 0; round < m_rounds; ++round) {
            EmptyTarget();
            console.Add(TimeConsole({"-g", m_package.guid.c_str(), "-p", m_target.c_str()}, 0));
            EmptyTarget();
            const WizardUser user(m_screen);
            user.OpenSettings();
            wizard.Add(TimeClick(user, Spot::Download, Page::Done));
            memory.Add(PeakMebibytes(user.Process()));
        }
        std::printf("download: console %.0f ms, wizard %.0f ms\n", console.Median(), wizard.Median());
        Report("download: wizard slower than console by", wizard.Median() - console.Median(), 300, "ms");
        Report("peak memory", memory.Most(), 60, "MiB");
    }

    void MeasureIdling()
    {
        const WizardUser user(m_screen);
        user.OpenSettings();
        user.Click(Spot::FolderBox);
        std::this_thread::sleep_for(1s); // what comes with the page is over
        const Clock::time_point start = Clock::now();
        const double before = ProcessorMilliseconds(user.Process());
        std::this_thread::sleep_for(10s);
        const double used = ProcessorMilliseconds(user.Process()) - before;
        Report("processor time, idle with a blinking caret", used / MillisecondsSince(start) * 100, 0.2, "%");
    }

    // Half of the fragments come, then the site stalls.
    void MeasureReactions()
    {
        m_site.AddFault("*/fragment-00[2-9]?", {Fault::Kind::Stall, 100});
        Samples reactions;
        for (int round = 0; round < m_rounds; ++round) {
            EmptyTarget();
            const WizardUser user(m_screen);
            user.OpenSettings();
            user.Click(Spot::Download);
            user.AwaitPercent(50);
            reactions.Add(TimeClick(user, Spot::Pause, Page::Paused));
            TimeClick(user, Spot::Resume, Page::Running);
            TimeClick(user, Spot::Stop, Page::Question);
            reactions.Add(TimeClick(user, Spot::Yes, Page::Settings));
            TimeClick(user, Spot::Download, Page::Running);
            user.AwaitPercent(50);
            TimeClick(user, Spot::Close, Page::Question);
            reactions.Add(TimeClick(user, Spot::No, Page::None));
        }
        Report("slowest Pause, Stop or close, site stalling", reactions.Most(), 500, "ms");
    }

    static double TimeClick(const WizardUser& user, QPoint point, Page result)
    {
        const Clock::time_point start = Clock::now();
        user.Click(point);
        user.Await(result);
        return MillisecondsSince(start);
    }

    const int m_rounds;
    const QTemporaryDir m_folder;
    const fs::path m_root = m_folder.path().toStdString();
    const fs::path m_target = m_root / "Downloads"; // the folder that the wizard offers
    SamplePackage m_package{.imageSize = 38 * (8 << 20), .fragmentSize = 8 << 20};
    SampleSite m_site{{.folder = m_root / "site"}};
    VirtualScreen m_screen;
    bool m_passed = true;
};

} // namespace

int main(int argc, char** argv)
{
    try {
        return WizardBenchmark(argc > 1 ? std::max(1, std::atoi(argv[1])) : 5).Run() ? 0 : 1;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
