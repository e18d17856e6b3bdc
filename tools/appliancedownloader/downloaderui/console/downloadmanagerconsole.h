#pragma once
// Downloads one package without a window. Prints every step to the standard output, and each failure to the standard
// error as a line that begins with "ERROR ".

#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include <string>
#include <vector>

class CDownloadManagerConsole final : private DownloadObserver {
public:
    // An empty path means the user's Downloads folder.
    void Init(const std::wstring& packageGUID, const std::wstring& downloadPath);
    // Returns true when the complete, checked image is in its folder.
    bool Download();

private:
    // Each runs on a thread of its own while Download waits, and reports its own failures.
    void ProcessPreload();
    void ProcessDownload();

    void FindPackage(const std::vector<PackageList>& lists);
    void OnStarted(uint64_t imageSize) override;
    void OnProgress(uint64_t downloadedSize, bool allWritten) override;

    void ReportException(const wchar_t* operation); // only inside a catch block
    void ReportError(const wchar_t* operation, const std::wstring& text);
    void PrintError(const std::wstring& text); // and lets the run fail
    void EndLine();                            // ends the line of progress dots

    DownloadParams m_params;
    uint64_t m_reportedSize = 0;
    bool m_isLineOpen = false;
    bool m_failed = false;
};
