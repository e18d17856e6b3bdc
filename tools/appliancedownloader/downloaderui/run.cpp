#include "tools/appliancedownloader/downloaderui/run.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/errorhandling/logmanager.h"
#include "platform/commandline.h"
#include "platform/console.h"
#include "platform/environment.h"
#include "platform/handle.h"
#include "platform/namedmutex.h"
#include "tools/appliancedownloader/downloaderui/commandline.h"
#include "tools/appliancedownloader/downloaderui/console/downloadmanagerconsole.h"

#include <memory>

namespace {

constexpr wchar_t InstanceName[] = L"VelnoraDownloadManagerWnd";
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

// Two engines must never work on one folder. The name stays taken until the process ends.
bool CheckSingleInstance()
{
    static const std::unique_ptr<HandleObject> instance(CreateMutexW(InstanceName));
    const DWORD error = GetLastError();
    if (!instance)
        LOG(WARN, L"Cannot look for other instances: " << HRES(error));
    return instance && error == ERROR_ALREADY_EXISTS;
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

int RunWindow()
{
    WriteConsoleError(L"ERROR The window is not available yet. Use the options -g and -p.\n");
    return Failure;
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
            return options.console ? ReportSecondInstance() : 0;
        return options.console ? RunConsole(options) : RunWindow();
    } catch (const CmdLineError& error) {
        LOG(ERR, L"Run failed: \nERROR " << error.message << L": " << error.argument << L"\n" << UsageText);
    } catch (...) {
        LogCurrentException(L"Run");
    }
    return Failure;
}
