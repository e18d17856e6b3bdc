#pragma once
// Desktop integration: known folders, and opening files, folders and URLs with the user's default programs. Programs
// are started with an argument list, never through a shell, and outlive this process.

#include "platform/errors.h"

#include <string>
#include <vector>

// Returns the user's Downloads folder without a trailing separator, and creates it if it is missing.
HRESULT GetDownloadsFolder(std::wstring& path);

std::string GetHomeFolder(); // a local path

// Returns the user's configuration folder as a local path.
std::string GetConfigFolder();

// Starts a program, given by path or found on the search path. Returns FALSE and sets the last error if it cannot be
// started or fails within the watch time. `folder` is its working directory; empty means that of this process.
BOOL StartProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, DWORD watched = 0,
                  const std::wstring& folder = {});
// Runs a program and captures its output. Returns FALSE if it fails or takes longer than a few seconds.
BOOL RunProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, std::string& output);

// With parameters, starts `file` as a program and splits the parameters with SplitCommandLine. Without, `operation`
// decides: "open" (also when null or empty) opens the file, folder or URL with the desktop's default program; "explore"
// opens a folder, and shows a file selected in the file manager, or at least opens the file's folder.
BOOL ShellExecuteW(const wchar_t* operation, const wchar_t* file, const wchar_t* parameters,
                   const std::wstring& folder = {});
