#include "tools/appliancedownloader/downloaderui/console/downloadmanagerconsole.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/guidtext.h"
#include "common/helpers/strings.h"
#include "platform/console.h"
#include "platform/files.h"
#include "platform/shell.h"
#include "platform/text.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/webproxy.h"

#include <algorithm>
#include <thread>

namespace {

constexpr UINT ErrorLineString = 148;
constexpr DWORD DownloadPollInterval = 500;
constexpr DWORD CheckPollInterval = 250;

// Some of the texts come from servers, which have no say in the colours and the title of the user's terminal.
std::wstring WithoutTerminalCodes(std::wstring text)
{
    const auto isCode = [](wchar_t c) { return (c < L' ' && c != L'\n' && c != L'\t') || (c >= 0x7F && c < 0xA0); };
    std::ranges::replace_if(text, isCode, L'?');
    return text;
}

template <class... Pieces>
void Print(const Pieces&... pieces)
{
    TextStream text;
    (void)(text << ... << pieces);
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
    m_params.DestFolder = downloadPath;
}

bool CDownloadManagerConsole::Download()
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::Download");
    Print(L"\nEntering Download\n");
    try {
        if (m_params.DestFolder.empty()) {
            HRX hr = GetDownloadsFolder(m_params.DestFolder);
            m_params.DestFolder = DisplayPath(m_params.DestFolder);
        }
        CWebProxy::GetInstance()->InitProxy();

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
        PackageListError error;
        if (!FetchPackageList(m_stop, error)) {
            FormatError(MakeResult(error.code), error.text);
            return;
        }
        FindPackage();
    } catch (...) {
        ReportException(L"CDownloadManagerConsole::ProcessPreload");
    }
    Print(L"Exiting ProcessPreload\n");
}

// Takes the package's location and kind out of the list. Every list is searched to its end; the last match counts.
void CDownloadManagerConsole::FindPackage()
{
    const std::vector<HVNodePtr> lists = LoadPackageLists();
    const GUID wanted = ParseGuid(m_params.PackageGUID);
    PrintStep(L"GUID to find", m_params.PackageGUID);
    PrintStep(L"List node type to find", GetPackageListNodeType());

    const std::wstring setupType = GetSetupNodeType();
    const auto visit = [&](const HVNodePtr& package) {
        if (ParseGuid(package.GetName()) != wanted)
            return;
        m_params.ListURL = package.GetStringAttribute(L"Location");
        const std::wstring type = package.GetType();
        if (type == L"Appliance")
            m_params.Mode = DownloadMode::Appliance;
        else if (type == setupType)
            m_params.Mode = DownloadMode::Setup;
        else
            ReportError(L"Unknown package node type");
    };
    for (const HVNodePtr& list : lists)
        list.ForEachChild(visit);

    if (m_params.ListURL.empty()) {
        ReportError(L"Package not found: " + m_params.PackageGUID);
        return;
    }
    PrintStep(L"Location found", m_params.ListURL);
    PrintStep(L"Download folder", m_params.DestFolder);
}

void CDownloadManagerConsole::ProcessDownload()
{
    TraceScope trace(INFO, L"CDownloadManagerConsole::ProcessDownload");
    Print(L"\nEntering ProcessDownload\n");
    try {
        m_engine = CreateDownloadMaster();
        m_engine->Initialize(GetBaseURL(), m_params.ListURL, PathFromDisplay(m_params.DestFolder), m_params.Mode);
        m_params.DestFolder = m_engine->GetDestFolder();
        m_params.ListURL = m_engine->GetListURL();
        if (!m_engine->StartDownload()) {
            if (!IsDownloadMasterFailed())
                ThrowHR(E_ABORT);
            return;
        }
        PrintStep(L"Image size", m_engine->GetImageSize());
        if (!DownloadFragments() || !CheckImage())
            return;
        m_params.ResultPath = m_engine->GetImageName();
        m_engine->Cancel(true);
        PrintStep(L"Downloaded ImageName", m_params.ResultPath);
    } catch (...) {
        ReportException(L"CDownloadManagerConsole::ProcessDownload");
    }
    Print(L"Exiting ProcessDownload\n");
}

bool CDownloadManagerConsole::DownloadFragments()
{
    Print(L"\t");
    m_isLineOpen = true;
    for (;;) {
        const bool completed = m_engine->IsDownloadCompleted();
        const uint64_t size = m_engine->GetDownloadedSize();
        if (size != m_reportedSize) {
            m_reportedSize = size;
            if (completed) {
                EndLine();
                PrintStep(L"Downloaded file checking", size);
            } else {
                LOG(INFO, L"Downloaded size: " << size);
                Print(L".");
            }
        }
        if (IsDownloadMasterFailed())
            return false;
        if (completed)
            return true;
        m_engine->WaitForNews(DownloadPollInterval);
    }
}

bool CDownloadManagerConsole::CheckImage()
{
    m_engine->StartCheckResult();
    for (;;) {
        const bool verified = m_engine->IsResultChecked();
        if (IsDownloadMasterFailed())
            return false;
        if (verified)
            return true;
        m_engine->WaitForNews(CheckPollInterval);
    }
}

bool CDownloadManagerConsole::IsDownloadMasterFailed()
{
    if (!m_engine->HasError())
        return false;
    HRESULT code = S_OK;
    std::wstring text;
    m_engine->GetError(code, text);
    m_engine->Shutdown();
    FormatError(code, text);
    m_engine->ResetErrors();
    return true;
}

void CDownloadManagerConsole::FormatError(HRESULT code, const std::wstring& text)
{
    ReportError(
        FormatText(LoadStringResource(ErrorLineString).c_str(), code, ConsoleFormatErrorText(code, text).c_str()));
}

void CDownloadManagerConsole::ReportException(const wchar_t* operation)
{
    LogCurrentException(operation);
    ReportError(CurrentExceptionText().Format(ErrorTextDescriptionOnly));
}

void CDownloadManagerConsole::ReportError(const std::wstring& text)
{
    LOG(ERR, L"CDownloadManagerConsole failed: " << text);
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

std::wstring ConsoleFormatErrorText(HRESULT code, std::wstring text)
{
    constexpr DWORD FirstHttpError = 12000;
    constexpr DWORD LastHttpError = 12186;
    const DWORD number = HRESULT_CODE(code);
    const bool plain = DWORD(code) == number;
    if (number >= FirstHttpError && number <= LastHttpError && (plain || code == HRESULT_FROM_WIN32(number))) {
        const std::wstring digits = std::to_wstring(number);
        const size_t position = text.find(digits);
        if (position != text.npos) {
            text.erase(0, position + digits.size());
            TrimSpaces(text);
            if (text.starts_with(L':'))
                text.erase(0, 1);
        }
    }
    ReplaceAll(text, L"\r\n", L" ");
    TrimSpaces(text);
    return text;
}
