#include "platform/shell.h"

#include "platform/commandline.h"
#include "platform/environment.h"
#include "platform/files.h"
#include "platform/text.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace {

// The desktop's list of folders has lines such as XDG_DOWNLOAD_DIR="$HOME/Downloads"; backslashes are escapes.
std::string ConfiguredDownloadsFolder()
{
    constexpr std::string_view prefix = "XDG_DOWNLOAD_DIR=\"";
    constexpr std::string_view home = "$HOME";
    std::string folder;
    std::ifstream file(GetConfigFolder() + "/user-dirs.dirs");
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(prefix))
            continue;
        folder.clear();
        for (size_t i = prefix.size(); i < line.size() && line[i] != '"'; ++i) {
            if (line[i] == '\\' && i + 1 < line.size())
                ++i;
            folder += line[i];
        }
    }
    if (folder.starts_with(home))
        folder.replace(0, home.size(), GetHomeFolder());
    return folder.starts_with('/') ? folder : std::string();
}

bool IsAddress(std::wstring_view text)
{
    const size_t colon = text.find(L':');
    const auto isSchemeCharacter = [](wchar_t c) {
        const wchar_t lower = c | 0x20;
        return (lower >= L'a' && lower <= L'z') || (c >= L'0' && c <= L'9') || c == L'+' || c == L'-' || c == L'.';
    };
    return colon != text.npos && colon > 1 && text[0] != L'-' &&
           std::ranges::all_of(text.substr(0, colon), isSchemeCharacter);
}

BOOL StartDesktopOpener(const std::wstring& target, const std::wstring& folder = {})
{
    if (StartProgram(L"xdg-open", {target}, 0, folder))
        return TRUE;
    // The missing file is the opener program, not the target.
    return FailWith(GetLastError() == ERROR_FILE_NOT_FOUND ? ERROR_NO_ASSOCIATION : GetLastError());
}

// Opens the target with the user's default program for its type.
BOOL OpenOnDesktop(const std::wstring& target, const std::wstring& folder = {})
{
    if (IsAddress(target))
        return StartDesktopOpener(target);
    if (target.empty())
        return FailWith(ERROR_FILE_NOT_FOUND);
    const std::wstring path = GetFullPath(target); // absolute, so it is never parsed as an option
    if (GetFileAttributesW(path.c_str()) == INVALID_FILE_ATTRIBUTES)
        return FALSE;
    return StartDesktopOpener(DisplayPath(path), folder);
}

std::wstring FileAddress(const std::wstring& path)
{
    std::wstring address = L"file://";
    for (const char c : LocalPath(path)) {
        const char lower = char(c | 0x20);
        const bool plain = (lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') || c == '/' || c == '.' || c == '-';
        address += plain ? std::wstring(1, wchar_t(c)) : FormatText(L"%%%02X", static_cast<unsigned char>(c));
    }
    return address;
}

// Opens a folder. Uses the file managers' common D-Bus call to show a file selected in its folder; if that fails, opens
// that folder.
BOOL ShowInFileManager(const std::wstring& target)
{
    // Without a file manager the call fails at once. One that is still starting replies late, so do not wait for that.
    constexpr DWORD watched = 500;
    const std::wstring path = GetFullPath(target);
    const DWORD attributes = GetFileAttributesW(path.c_str());
    if (attributes != INVALID_FILE_ATTRIBUTES && (attributes & FILE_ATTRIBUTE_DIRECTORY))
        return OpenOnDesktop(path);
    if (attributes != INVALID_FILE_ATTRIBUTES &&
        StartProgram(L"dbus-send",
                     {L"--session", L"--print-reply", L"--dest=org.freedesktop.FileManager1",
                      L"/org/freedesktop/FileManager1", L"org.freedesktop.FileManager1.ShowItems",
                      L"array:string:" + FileAddress(path), L"string:"},
                     watched))
        return TRUE;
    return OpenOnDesktop(path.substr(0, path.rfind(L'\\') + 1));
}

std::wstring WithoutQuotes(std::wstring text)
{
    if (text.size() >= 2 && text.starts_with(L'"') && text.ends_with(L'"'))
        return text.substr(1, text.size() - 2);
    return text;
}

} // namespace

std::string GetHomeFolder()
{
    const std::string home = BytesFromWide(GetEnvironmentValue(L"HOME").value_or(L""));
    if (home.starts_with('/'))
        return home;
    const passwd* const user = getpwuid(geteuid());
    return user ? user->pw_dir : "/";
}

std::string GetConfigFolder()
{
    const std::string folder = BytesFromWide(GetEnvironmentValue(L"XDG_CONFIG_HOME").value_or(L""));
    return folder.starts_with('/') ? folder : GetHomeFolder() + "/.config";
}

HRESULT GetDownloadsFolder(std::wstring& path)
{
    std::string folder = ConfiguredDownloadsFolder();
    if (folder.empty())
        folder = GetHomeFolder() + "/Downloads";
    while (folder.size() > 1 && folder.ends_with('/'))
        folder.pop_back();
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    if (error)
        return HRESULT_FROM_WIN32(Win32FromErrno(error.value()));
    path = PathFromLocal(folder);
    return S_OK;
}

BOOL ShellExecuteW(const wchar_t* operation, const wchar_t* file, const wchar_t* parameters, const std::wstring& folder)
{
    const std::wstring_view verb = operation ? operation : L"";
    const bool explores = EqualNoCase(verb, L"explore");
    if (!verb.empty() && !explores && !EqualNoCase(verb, L"open"))
        return FailWith(ERROR_NOT_SUPPORTED);
    const std::wstring target = WithoutQuotes(file ? file : L"");
    if (parameters && *parameters)
        return StartProgram(target, SplitCommandLine(parameters), 0, folder);
    return explores ? ShowInFileManager(target) : OpenOnDesktop(target, folder);
}
