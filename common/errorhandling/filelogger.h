#pragma once
// Appends log lines to one file, as UTF-16LE without a byte-order mark. Several threads and processes may write at
// once: each line is one write at the file's end.
//
// The file stays open for Logger/KeepOpenInterval and is then opened anew. Only then does a file that was moved or
// deleted come back, and one that has reached Logger/LogFileSizeThresholdMB take no more lines. Each new file begins
// with the banner. A full disk may cut a line; those that find no room are lost.

#include "common/errorhandling/logmanager.h"
#include "platform/files.h"

#include <functional>
#include <memory>
#include <mutex>

class FileLogger final : public ILogger {
public:
    // A file name with a folder is used as it stands; else the file lies in the log folder.
    FileLogger(LoggerSettings& settings, std::wstring fileName, std::function<std::wstring()> banner);

    void Write(const wchar_t* text, int length) override;

private:
    using FilePtr = std::shared_ptr<HandleObject>; // a thread may still write while another opens the file anew

    FilePtr GetFile(); // null when it takes no lines
    FilePtr OpenFile();
    bool IsTooBig(HANDLE file, const std::wstring& path);
    void WriteBannerOnce(HANDLE file);

    LoggerSettings& m_settings;
    const std::wstring m_fileName;
    const std::function<std::wstring()> m_banner;

    std::mutex m_mutex;   // guards what follows
    DWORD m_lastOpen = 0; // 0: never
    FilePtr m_file;
    BY_HANDLE_FILE_INFORMATION m_bannerFile{}; // where the banner was written last
    bool m_tooBigReported = false;
};

std::wstring LogFileName(); // the program's name with the extension .log
std::wstring BuildLogBanner();
