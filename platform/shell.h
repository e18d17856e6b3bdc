#pragma once
// The desktop around the program: known folders, and opening files, folders and addresses with what the user has
// chosen for them. Programs are started with a list of arguments, never through a shell, and outlive this process.

#include "platform/errors.h"

#include <string>
#include <vector>

// The user's Downloads folder, made when it is missing; no separator at the end.
HRESULT GetDownloadsFolder(std::wstring& path);

std::string GetHomeFolder(); // the local form of a path

// Where the user's programs keep their settings (the local form of a path).
std::string GetConfigFolder();

// Starts a program found by path or on the search path. FALSE with a last error when it cannot be started, or fails
// within the milliseconds for which it is watched. `folder` is its current folder; empty: that of this process.
BOOL StartProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, DWORD watched = 0,
                  const std::wstring& folder = {});
// Runs a program that answers a question and gives what it wrote. FALSE when it fails or takes longer than a few
// seconds.
BOOL RunProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, std::string& output);

// `operation` is "open", which null and empty mean too, or "explore". With a program and parameters it starts that
// program, the parameters split by SplitCommandLine; without, it opens the file, folder or address as the user's
// desktop does. "explorer.exe" with the parameters `/select, "path"` shows the file selected in the file manager.
BOOL ShellExecuteW(const wchar_t* operation, const wchar_t* file, const wchar_t* parameters,
                   const std::wstring& folder = {});
