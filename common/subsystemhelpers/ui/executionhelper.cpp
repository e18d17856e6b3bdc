#include "common/subsystemhelpers/ui/executionhelper.h"

#include "common/errorhandling/log.h"
#include "common/helpers/paths.h"
#include "common/helpers/registrykey.h"
#include "common/helpers/strings.h"
#include "platform/commandline.h"
#include "platform/files.h"
#include "platform/shell.h"
#include "platform/text.h"
#include "platform/url.h"

namespace {

std::wstring GetChosenBrowserCommand(const wchar_t* scheme)
{
    const std::wstring choice = FormatText(
        L"HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations\\%s\\UserChoice",
        scheme);
    const std::wstring program = ReadRegistryString(choice, L"ProgId");
    if (program.empty())
        return {};
    return ReadRegistryString(L"HKEY_CLASSES_ROOT\\" + program + L"\\shell\\open\\command", L"");
}

std::wstring GetInstalledBrowserCommand()
{
    const std::wstring browsers = L"HKEY_LOCAL_MACHINE\\Software\\Clients\\StartMenuInternet";
    const std::wstring browser = ReadRegistryString(browsers, L"");
    if (browser.empty())
        return {};
    const std::wstring command = ReadRegistryString(browsers + L"\\" + browser + L"\\shell\\open\\command", L"");
    if (command.empty() || command.starts_with(L'"'))
        return command;
    return L"\"" + command + L"\""; // these commands are a bare path, which may contain spaces
}

} // namespace

void ExecutionHelper::OpenUrl(const std::wstring& url)
{
    TraceScope trace(DBG, L"ExecutionHelper::OpenUrl");
    LOG(DBG, L"url: " << url);
    if (url.starts_with(L'-'))
        ThrowHR(E_INVALIDARG);
    const std::wstring safeUrl = EscapeUrlText(url);

    auto [program, parameters] = SplitCommandLine(GetDefaultBrowserCommand(url));
    if (ReplaceAll(parameters, L"%1", safeUrl) == 0)
        parameters += L" " + safeUrl;
    LOG(DBG, L"exe: " << program);
    LOG(DBG, L"params: " << parameters);
    const HRES opened = ShellExecuteW(L"open", program.c_str(), parameters.c_str());
    if (opened.GetCode() == HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND))
        ThrowHR(HRESULT_FROM_WIN32(ERROR_NO_ASSOCIATION)); // the missing file is the browser, not the target
    opened.ThrowIfFailed();
}

void ExecutionHelper::ShellExec(const std::wstring& path, const std::wstring& verb)
{
    TraceScope trace(DBG, L"ExecutionHelper::ShellExec");
    LOG(DBG, L"path: " << path);
    HRX hr = ShellExecuteW(verb.c_str(), path.c_str(), nullptr, GetFolderOfPath(GetFullPath(path)));
}

std::wstring ExecutionHelper::GetDefaultBrowserCommand(const std::wstring& url)
{
    try {
        return GetChosenBrowserCommand(to_lower_invariant(url).starts_with(L"https") ? L"https" : L"http");
    } catch (const HRX&) {
        const std::wstring command = GetInstalledBrowserCommand();
        if (command.empty())
            throw;
        return command;
    }
}

std::pair<std::wstring, std::wstring> ExecutionHelper::SplitCommandLine(const std::wstring& commandLine)
{
    const size_t end = commandLine.find(commandLine.starts_with(L'"') ? L'"' : L' ', 1);
    if (end == commandLine.npos)
        return {commandLine, {}};
    return {Trim(commandLine.substr(0, end + 1)), Trim(commandLine.substr(end + 1))};
}
