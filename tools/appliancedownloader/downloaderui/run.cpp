#include "tools/appliancedownloader/downloaderui/run.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/logmanager.h"
#include "common/helpers/paths.h"
#include "platform/clock.h"
#include "platform/commandline.h"
#include "platform/console.h"
#include "platform/embeddedlibrary.h"
#include "platform/environment.h"
#include "platform/handle.h"
#include "platform/namedmutex.h"
#include "platform/window.h"
#include "tools/appliancedownloader/downloaderui/commandline.h"
#include "tools/appliancedownloader/downloaderui/console/downloadmanagerconsole.h"
#include "tools/appliancedownloader/downloaderui/wizardentry.h"

#include <algorithm>
#include <memory>

namespace {

constexpr wchar_t UsageText[] = L"\nUsage: \nDownloadManager.exe -g PackageGUID -p DownloadPath\n";
constexpr wchar_t SeverityVariable[] = L"GS_LOGGER_MAXSEVERITY";
constexpr int Failure = -1;

struct Options {
    bool help = false;
    bool console = false;
    std::wstring packageGUID;
    std::wstring downloadPath;
};

Options ReadOptions()
{
    Options options;
    const std::vector<std::wstring> arguments = SplitCommandLine(GetCommandLineText());
    for (size_t i = 1; i < arguments.size(); ++i)
        options.help = options.help || arguments[i].find(L'?') != std::wstring::npos;
    if (options.help)
        return options;

    const CmdLineParser parser = ParseCommandLine(UsageText, L'-');
    options.packageGUID = parser.GetValue(L"g", L"");
    options.downloadPath = parser.GetValue(L"p", L"");
    options.console = parser.HasOption(L"g");
    return options;
}

// Returns true when another instance runs: two engines must never work on one folder. The mutex is held until exit.
// An instance that the user has closed hides its window and may still wait for a slow disk. Its process ends a little
// later than its window. This waits for both, but not for ever.
bool CheckSingleInstance()
{
    constexpr uint64_t TimeToClose = 10'000; // milliseconds
    constexpr uint64_t TimeToExit = 2000;
    static std::unique_ptr<HandleObject> instance;
    const uint64_t start = GetTickCount64();
    for (uint64_t lastSeen = start;; Sleep(100)) {
        instance.reset(CreateMutexW(InstanceName));
        const DWORD error = GetLastError();
        if (!instance)
            LOG(WARN, L"Cannot look for other instances: " << HRES(error));
        if (!instance || error != ERROR_ALREADY_EXISTS)
            return false;
        instance.reset(); // or several that wait would wait for each other
        if (const HWND window = FindWindowW(InstanceName, nullptr)) {
            lastSeen = GetTickCount64();
            if (IsWindowVisible(window) || lastSeen - start >= TimeToClose)
                return true;
        } else if (GetTickCount64() - lastSeen >= TimeToExit) {
            return true;
        }
    }
}

// Fixes the severity for the whole run, whatever happens to the settings file meanwhile.
void SetLogLevel()
{
    TraceScope trace(DBG, L"SetLogLevel");
    const std::optional<std::wstring> level = GetEnvironmentValue(SeverityVariable);
    if (level && !level->empty())
        return;
    SetEnvironmentVariableW(SeverityVariable, nullptr); // an empty variable would hide the setting
    SetEnvironmentVariableW(SeverityVariable, GetGlobalSetting(L"Logger", L"MaxSeverity", L"DBG").c_str());
    GetLogManager().GetSettings().Refresh(false);
}

int RunConsole(const Options& options)
{
    CDownloadManagerConsole console;
    console.Init(options.packageGUID, options.downloadPath);
    if (options.help) {
        LOG(INFO, L"Usage:" << UsageText);
        WriteConsoleText(std::wstring(UsageText) + L"\n");
        return Failure;
    }
    return console.Download() ? 0 : Failure;
}

// In one line, without a full stop.
std::wstring DescribeCurrentException()
{
    std::wstring text = CurrentExceptionText().Format(ErrorTextDescriptionOnly);
    std::erase(text, L'\r');
    std::ranges::replace(text, L'\n', L' ');
    text.erase(text.find_last_not_of(L". ") + 1);
    return text;
}

// Without -g, the value of -p may name a layout file to show in place of the wizard. Returns nothing for any other.
std::wstring ResolveGuiFilePath(const std::wstring& argument)
{
    const std::wstring path = PathFromDisplay(argument);
    for (const std::wstring& candidate : {PathCombine(GetProgramFolder(), path), GetFullPath(path)}) {
        if (FileExists(candidate))
            return candidate;
    }
    return {};
}

int RunWindow(const Options& options)
{
    try {
        const EmbeddedLibrary wizard(L"wizardlibrary");
        return wizard.GetFunction<decltype(RunWizard)>("RunWizard")(ResolveGuiFilePath(options.downloadPath));
    } catch (...) {
        LogCurrentException(L"Run");
        WriteConsoleError(L"ERROR The window cannot be opened: " + DescribeCurrentException() +
                          L". The option -g downloads without a window.\n");
        return Failure;
    }
}

int ActivateFirstInstance()
{
    if (const HWND window = FindWindowW(InstanceName, nullptr))
        PresentWindow(window);
    else
        WriteConsoleText(L"The program is already running without a window. Wait until its download has ended.\n");
    return 0;
}

int ReportSecondInstance()
{
    WriteConsoleError(L"ERROR The program is already running. Wait until its download has ended, or close it.\n");
    return Failure;
}

} // namespace

int Run()
{
    TraceScope trace(INFO, L"Run");
    LOG(INFO, L"command line: " << GetCommandLineText());
    try {
        SetLogLevel();
        const Options options = ReadOptions();
        if (options.help)
            return RunConsole(options);
        if (CheckSingleInstance())
            return options.console ? ReportSecondInstance() : ActivateFirstInstance();
        return options.console ? RunConsole(options) : RunWindow(options);
    } catch (const CmdLineError& error) {
        const std::wstring text = L"ERROR " + error.message + L": " + error.argument + L"\n" + UsageText;
        LOG(ERR, L"Run failed: \n" << text);
        WriteConsoleError(text);
    } catch (...) {
        LogCurrentException(L"Run");
        WriteConsoleError(L"ERROR " + CurrentExceptionText().Format(ErrorTextDescriptionOnly) + L"\n");
    }
    return Failure;
}
