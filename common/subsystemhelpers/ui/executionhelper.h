#pragma once
// Opens links and files with the programs that the user has chosen for them. Failures are thrown as HRX.

#include <string>
#include <utility>

namespace ExecutionHelper {

// Safe for untrusted URLs: the URL can neither add an argument to the browser's command line nor act as an option.
void OpenUrl(const std::wstring& url);

void ShellExec(const std::wstring& path, const std::wstring& verb);

// Returns the command line of the user's browser for this kind of URL, or else of the first installed browser. Returns
// an empty string if the user's setting is empty.
std::wstring GetDefaultBrowserCommand(const std::wstring& url);

// Returns the program (with its quotes, if any) and the rest of the command line.
std::pair<std::wstring, std::wstring> SplitCommandLine(const std::wstring& commandLine);

} // namespace ExecutionHelper
