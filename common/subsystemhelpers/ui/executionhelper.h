#pragma once
// Opens links and files with the programs that the user has chosen for them. Failures are thrown as HRX.

#include <string>
#include <utility>

namespace ExecutionHelper {

// The address may come from anywhere: it can neither add an argument to the browser's command line nor be one itself.
void OpenUrl(const std::wstring& url);

void ShellExec(const std::wstring& path, const std::wstring& verb);

// The command line of the browser for this kind of address: the user's choice, else the first browser installed. Empty
// when the choice is empty.
std::wstring GetDefaultBrowserCommand(const std::wstring& url);

// The program, with its quotes when it has any, and what follows it.
std::pair<std::wstring, std::wstring> SplitCommandLine(const std::wstring& commandLine);

} // namespace ExecutionHelper
