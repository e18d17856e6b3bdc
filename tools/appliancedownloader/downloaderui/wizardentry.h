#pragma once
// All that the program knows of the wizard, which is an embedded library (platform/embeddedlibrary.h).

#include <string>

// The name of the single-instance mutex, and the class of the main window, by which a second start finds it.
constexpr wchar_t InstanceName[] = L"VelnoraDownloadManagerWnd";

// Shows the wizard, or the layout file if a path is given, until it is closed. Returns the exit code; throws when the
// window cannot be opened.
extern "C" int RunWizard(const std::wstring& layoutPath);
