#include "tools/appliancedownloader/downloaderui/console/downloadmanagerconsole.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/guidtext.h"
#include "platform/console.h"
#include "platform/files.h"
#include "platform/shell.h"

#include <algorithm>
#include <ranges>
#include <thread>

namespace {

constexpr std::chrono::milliseconds PollInterval(500);

// Some of the texts come from servers, which must not control the colours or the title of the user's terminal.
std::wstring WithoutTerminalCodes(std::wstring text)
{
    const auto isCode = [](wchar_t c) { return (c < L' ' && c != L'\n' && c != L'\t') || (c >= 0x7F && c < 0xA0); };
    std::ranges::replace_if(text, isCode, L'?');
    return text;
}

template <class... Values>
void Print(const Values&... values)
{
    TextStream text;
    (void)(text << ... << values);
    WriteConsoleText(WithoutTerminalCodes(text.Text()));
}

GUID ParseGuid(const std::wstring& text)
{
    GUID guid{};
    if (FAILED(StringToGuid(text.c_str(), guid)))
        HRX hr = SetErrorInfoFromHResultWithText(E_INVALIDARG, (L": \"" + text + L"\" is no GUID").c_str());
    return guid;
}

// Logs a step and shows it in the transcript.
template <class Value>
void PrintStep(const wchar_t* label, const Value& value)
{
    LOG(INFO, label << L": " << value);
    Print(L"\t", label, L":\t", value, L"\n");
}

} // namespace

void CDownloadManagerConsole::Init(const std::wstring& packageGUID, const std::wstring& downloadPath)
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::Init");
    LOG(INFO, L"PackageGUID: " << packageGUID);
    LOG(INFO, L"DownloadPath: " << downloadPath);
    Print(L"\nPackageGUID:\t", packageGUID, L"\nDownloadPath:\t", downloadPath, L"\n");
    m_params.PackageGUID = packageGUID;
    m_params.DestFolder = PathFromDisplay(downloadPath);
}

bool CDownloadManagerConsole::Download()
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::Download");
    Print(L"\nEntering Download\n");
    try {
        if (m_params.DestFolder.empty())
            HRX hr = GetDownloadsFolder(m_params.DestFolder);

        std::thread(&CDownloadManagerConsole::ProcessPreload, this).join();
        if (!m_failed)
            std::thread(&CDownloadManagerConsole::ProcessDownload, this).join();
        if (!m_failed)
            Print(L"\nExiting Download\n");
    } catch (...) {
        ReportException(L"CDownloadManagerConsole::Download");
    }
    return !m_failed;
}

void CDownloadManagerConsole::ProcessPreload()
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::ProcessPreload");
    Print(L"\nEntering ProcessPreload\n");
    try {
        PrintStep(L"URL", GetPackageListURL());
        PrintStep(L"Temp folder for list", DisplayPath(GetListsTempFolder()));
        const std::atomic<bool> neverStop = false;
        PackageListPreload preload;
        if (!preload.Load(neverStop)) {
            ReportError(L"CDownloadManagerConsole::FormatError", preload.GetErrorMessage());
            return;
        }
        FindPackage(preload.GetLists());
    } catch (...) {
        ReportException(L"CDownloadManagerConsole::ProcessPreload");
    }
    Print(L"Exiting ProcessPreload\n");
}

// Takes the package's location and kind out of the list. Every list is searched to its end; the last match counts.
void CDownloadManagerConsole::FindPackage(const std::vector<PackageList>& lists)
{
    const GUID wanted = ParseGuid(m_params.PackageGUID);
    PrintStep(L"GUID to find", m_params.PackageGUID);
    PrintStep(L"List node type to find", GetPackageListNodeType());

    for (const OfferedPackage& package : lists | std::views::join) {
        if (ParseGuid(package.GetGuidText()) != wanted)
            continue;
        m_params.ListURL = package.GetLocation();
        if (const std::optional<DownloadMode> mode = package.GetMode())
            m_params.Mode = *mode;
        else
            ReportError(L"CDownloadManagerConsole::ProcessPreload", L"Unknown package node type");
    }

    if (m_params.ListURL.empty()) {
        ReportError(L"CDownloadManagerConsole::ProcessPreload", L"Package not found: " + m_params.PackageGUID);
        return;
    }
    PrintStep(L"Location found", m_params.ListURL);
    PrintStep(L"Download folder", DisplayPath(m_params.DestFolder));
}

void CDownloadManagerConsole::ProcessDownload()
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::ProcessDownload");
    Print(L"\nEntering ProcessDownload\n");
    try {
        DownloadJob job(m_params);
        if (job.Run(*this, PollInterval) != DownloadOutcome::Completed) {
            ReportError(L"CDownloadManagerConsole::FormatError", job.GetErrorMessage());
            return;
        }
        PrintStep(L"Downloaded ImageName", job.GetParams().ResultPath);
    } catch (...) {
        ReportException(L"CDownloadManagerConsole::ProcessDownload");
    }
    Print(L"Exiting ProcessDownload\n");
}

void CDownloadManagerConsole::OnStarted(uint64_t imageSize)
{
    PrintStep(L"Image size", imageSize);
    Print(L"\t");
    m_isLineOpen = true;
}

void CDownloadManagerConsole::OnProgress(uint64_t downloadedSize, bool allWritten)
{
    if (allWritten) {
        EndLine();
        PrintStep(L"Downloaded file checking", downloadedSize);
    } else if (downloadedSize != m_reportedSize) {
        m_reportedSize = downloadedSize;
        LOG(INFO, L"Downloaded size: " << downloadedSize);
        Print(L".");
    }
}

void CDownloadManagerConsole::ReportException(const wchar_t* operation)
{
    LogCurrentException(operation);
    PrintError(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
}

void CDownloadManagerConsole::ReportError(const wchar_t* operation, const std::wstring& text)
{
    LOG(ERR, operation << L" failed: " << text);
    PrintError(text);
}

void CDownloadManagerConsole::PrintError(const std::wstring& text)
{
    m_failed = true;
    EndLine();
    WriteConsoleError(WithoutTerminalCodes(L"ERROR " + text + L"\n"));
}

void CDownloadManagerConsole::EndLine()
{
    if (m_isLineOpen)
        Print(L"\n");
    m_isLineOpen = false;
}
