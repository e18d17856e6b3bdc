#pragma once
// A path that leads into an open folder, also after another program has renamed the folder or put a different one, or a
// link, in its place.
//
//     const FileHandle folder(OpenFolder(L"\\home\\me\\work"));
//     CreateFileW((PathThroughFolder(folder.Get()) + L"list.xml").c_str(), ...);
//
// The path is valid until the handle is closed. DisplayPath shows it as the place where the folder is now.

#include "platform/errors.h"
#include "platform/handle.h"

#include <string>

// Fails for a link.
HANDLE OpenFolder(const wchar_t* path);
std::wstring PathThroughFolder(HANDLE folder); // ends in a backslash
// Replaces the start of such a path by the place where the folder is now. Returns any other path unchanged.
std::wstring ResolveOpenFolder(std::wstring_view path);
