#pragma once
// Appends log lines to one file, as UTF-16LE without a byte-order mark. Several threads and processes may write at
// once: each line is appended with a single write.
//
// The file is reopened after each Logger/KeepOpenInterval. Only then is a moved or deleted file recreated, and only
// then does logging stop for a file that has reached Logger/LogFileSizeThresholdMB. Each new file begins with the
// banner. On a full disk, lines are truncated or lost.

#include "common/errorhandling/logmanager.h"
#include "platform/files.h"

#include <functional>
#include <memory>
#include <mutex>

class FileLogger final : public ILogger {
public:
    // A file name with a folder is used unchanged; otherwise the file is placed in the log folder.
    FileLogger(LoggerSettings& settings, std::wstring fileName, std::function<std::wstring()> banner);

    void Write(const wchar_t* text, int length) override;

private:
    using FilePtr = std::shared_ptr<HandleObject>; // shared: a thread may still write while another reopens the file

    FilePtr GetFile(); // null if the file cannot accept lines
    FilePtr OpenFile();
    bool IsTooBig(HANDLE file, const std::wstring& path);
    void WriteBannerOnce(HANDLE file);

    LoggerSettings& m_settings;
    const std::wstring m_fileName;
    const std::function<std::wstring()> m_banner;

    std::mutex m_mutex;   // guards the members below
    DWORD m_lastOpen = 0; // 0: never
    FilePtr m_file;
    BY_HANDLE_FILE_INFORMATION m_bannerFile{}; // the file that last received the banner
    bool m_tooBigReported = false;
};

std::wstring LogFileName(); // the program's name with the extension .log
std::wstring BuildLogBanner();
