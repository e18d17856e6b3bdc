#pragma once
// Downloads one package without a window. Tells every step on the standard output and each failure as a line that
// begins with "ERROR " on the standard error.

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadmaster.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadstatus.h"

#include <memory>
#include <string>

class CDownloadManagerConsole {
public:
    // An empty path means the user's Downloads folder.
    void Init(const std::wstring& packageGUID, const std::wstring& downloadPath);
    // True when the whole image stands checked in its folder.
    bool Download();

private:
    // Each runs on a thread of its own while Download waits. They report their failures themselves.
    void ProcessPreload();
    void ProcessDownload();

    void FindPackage();
    bool DownloadFragments();
    bool CheckImage();

    // Reports an error of the engine and brings the engine to rest; true when there was one.
    bool IsDownloadMasterFailed();
    void FormatError(HRESULT code, const std::wstring& text);
    void ReportException(const wchar_t* operation); // only inside a catch block
    void ReportError(const std::wstring& text);
    void EndLine(); // of the dots that tell progress

    DownloadParams m_params;
    std::shared_ptr<CDownloadMaster> m_engine;
    uint64_t m_reportedSize = 0;
    bool m_isLineOpen = false;
    std::atomic<bool> m_stop = false;
    bool m_failed = false;
};

// What the HTTP library says begins with its own number and a colon; people need neither.
std::wstring ConsoleFormatErrorText(HRESULT code, std::wstring text);
