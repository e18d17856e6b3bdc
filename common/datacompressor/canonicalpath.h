#pragma once
// Path texts with a backslash as separator: root prefixes, canonical form, joining. Nothing here asks the disk, except
// FolderExists.

#include <string>

// True when the path begins with "\\server", "\\?\" or "\\?\UNC\"; `rest` then points behind that prefix, else it is
// null. A strict test does not take "\\?\" followed by anything but UNC.
bool SkipPathRootPrefix(const wchar_t* path, const wchar_t** rest, bool strict);

// Resolves "." and "..". A ".." may climb above the root: whoever must stay inside a folder checks the result. False
// for an empty path.
bool CanonicalizePath(const wchar_t* path, std::wstring& canonical);

// The canonical form of both, joined by one backslash. Throws E_INVALIDARG when both are empty.
std::wstring CombineCanonicalPath(const std::wstring& folder, const std::wstring& relativePath);

bool EndsWithBackslash(const std::wstring& text);

// False for a file and for a missing path. Other errors are thrown as HRX on request, else they count as missing.
bool FolderExists(const std::wstring& path, bool throwing);
