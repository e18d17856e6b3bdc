#pragma once
// String operations on backslash-separated paths: root prefixes, canonical form, joining. Only FolderExists accesses
// the disk.

#include <string>

// Returns true if the path begins with "\\server", "\\?\" or "\\?\UNC\", and points `rest` past that prefix; otherwise
// `rest` is null. With `strict`, "\\?\" is accepted only when UNC follows.
bool SkipPathRootPrefix(const wchar_t* path, const wchar_t** rest, bool strict);

// Resolves "." and "..". A ".." may climb above the root, so a caller that must stay inside a folder checks the result.
// Returns false for an empty path.
bool CanonicalizePath(const wchar_t* path, std::wstring& canonical);

// Joins the canonical forms of both paths with one backslash. Throws E_INVALIDARG if both are empty.
std::wstring CombineCanonicalPath(const std::wstring& folder, const std::wstring& relativePath);

bool EndsWithBackslash(const std::wstring& text);

// Returns false for a file or a missing path. Other errors throw HRX if `throwing` is set, and otherwise return false.
bool FolderExists(const std::wstring& path, bool throwing);
