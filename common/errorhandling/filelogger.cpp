#include "common/errorhandling/filelogger.h"

#include "common/errorhandling/results.h"
#include "common/helpers/modulepaths.h"
#include "platform/clock.h"
#include "platform/commandline.h"
#include "platform/process.h"
#include "platform/text.h"

#include <cwchar>
#include <utility>

// This module's load address, provided by the linker. It is needed to map the call sites in error texts to source
// lines.
extern const char __ehdr_start [[gnu::visibility("hidden")]];

namespace {

constexpr int productVersion[] = {1, 0, 0, 0};

void WriteData(HANDLE file, const std::u16string& data)
{
    DWORD written = 0;
    if (!WriteFile(file, data.data(), DWORD(data.size() * sizeof(char16_t)), &written))
        DebugOutput(L"FileLogger: cannot write (error: 0x%08x)", HRESULT_FROM_WIN32(GetLastError()));
}

} // namespace

FileLogger::FileLogger(LoggerSettings& settings, std::wstring fileName, std::function<std::wstring()> banner)
    : m_settings(settings)
    , m_fileName(std::move(fileName))
    , m_banner(std::move(banner))
{
}

void FileLogger::Write(const wchar_t* text, int length)
{
    const std::u16string data = Utf16FromWide({text, length < 0 ? std::wcslen(text) : size_t(length)});
    // No lock is needed: the kernel serialises the appends, and faster than a mutex would.
    if (const FilePtr file = GetFile())
        WriteData(file.get(), data);
}

FileLogger::FilePtr FileLogger::GetFile()
{
    const DWORD keepOpenInterval = m_settings.GetKeepOpenInterval();
    const std::lock_guard lock(m_mutex);
    if (m_lastOpen == 0 || GetTickCount() - m_lastOpen >= keepOpenInterval) {
        m_lastOpen = GetTickCount();
        m_file = OpenFile();
    }
    return keepOpenInterval == 0 ? std::exchange(m_file, nullptr) : m_file;
}

FileLogger::FilePtr FileLogger::OpenFile()
{
    const bool explicitPath = m_fileName.find_first_of(L"\\/") != m_fileName.npos;
    const std::wstring path = explicitPath ? m_fileName : m_settings.GetLogFolder() + m_fileName;
    const HANDLE handle =
        CreateFileW(path.c_str(), FILE_APPEND_DATA, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, OPEN_ALWAYS,
                    FILE_ATTRIBUTE_NORMAL);
    if (handle == INVALID_HANDLE_VALUE) {
        DebugOutput(L"FileLogger: cannot open log file '%s' (error: 0x%08x)", path.c_str(),
                    HRESULT_FROM_WIN32(GetLastError()));
        return nullptr;
    }
    FilePtr file(handle);
    if (IsTooBig(handle, path))
        return nullptr;
    WriteBannerOnce(handle);
    return file;
}

bool FileLogger::IsTooBig(HANDLE file, const std::wstring& path)
{
    constexpr uint64_t megabyte = 1024 * 1024;
    const uint64_t threshold = m_settings.GetLogFileSizeThresholdMB();
    uint64_t size = 0;
    if (threshold == 0 || !GetFileSizeEx(file, &size) || size / megabyte < threshold) {
        m_tooBigReported = false;
        return false;
    }
    if (!m_tooBigReported)
        DebugOutput(L"FileLogger: log file '%s' is too big (size=%dMB threshold=%dMB)", path.c_str(),
                    int(size / megabyte), int(threshold));
    m_tooBigReported = true;
    return true;
}

void FileLogger::WriteBannerOnce(HANDLE file)
{
    BY_HANDLE_FILE_INFORMATION identity{DWORD(-1), DWORD(-1), DWORD(-1)};
    if (!GetFileInformationByHandle(file, &identity))
        DebugOutput(L"FileLogger: cannot get file id (error: 0x%08x)", HRESULT_FROM_WIN32(GetLastError()));
    if (std::memcmp(&identity, &m_bannerFile, sizeof identity) == 0)
        return;
    m_bannerFile = identity;
    WriteData(file, Utf16FromWide(m_banner()));
}

std::wstring LogFileName()
{
    return GetModuleName(GetCurrentModule(), true) + L".log";
}

std::wstring BuildLogBanner()
{
    const std::wstring stars(100, L'*');
    return FormatText(L"%s\r\n*** Module: %s (Base: 0x%p)\r\n*** Version: %d.%d.%d.%d\r\n*** Module description: %s\r\n"
                      L"*** Process: %s (Pid: %u)\r\n*** Command line: %s\r\n%s\r\n",
                      stars.c_str(), GetModulePath(GetCurrentModule()).c_str(), &__ehdr_start, productVersion[0],
                      productVersion[1], productVersion[2], productVersion[3], L"Orvantis Download Manager",
                      GetModulePath().c_str(), GetCurrentProcessId(), GetCommandLineText().c_str(), stars.c_str());
}
