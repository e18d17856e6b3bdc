#pragma once
// The system clipboard. Only text is supported.
//
// Use it only on the UI thread, and open it first: the other calls fail with ERROR_ACCESS_DENIED when it is not open.

#include "platform/errors.h"
#include "platform/windowtypes.h"

#include <string>

constexpr UINT CF_TEXT = 1; // text in a legacy code page; never available
constexpr UINT CF_UNICODETEXT = 13;

// Fails with ERROR_ACCESS_DENIED while another window of this program holds the clipboard. The owner may be null.
BOOL OpenClipboard(HWND owner);
BOOL CloseClipboard();
BOOL EmptyClipboard(); // call before SetClipboardData
// Converts line ends to the system's convention. Fails with ERROR_UNSUPPORTED_TYPE for any format but CF_UNICODETEXT.
BOOL SetClipboardData(UINT format, const std::wstring& text);
BOOL GetClipboardData(UINT format, std::wstring& text);
// Returns the next format (pass 0 for the first), or 0 at the end. Lists stored formats only, not possible conversions.
UINT EnumClipboardFormats(UINT format);

// Keeps the clipboard open for the lifetime of the object.
class OpenedClipboard {
public:
    explicit OpenedClipboard(HWND owner) : m_open(OpenClipboard(owner)) {}
    ~OpenedClipboard()
    {
        if (m_open)
            CloseClipboard();
    }
    OpenedClipboard(const OpenedClipboard&) = delete;
    OpenedClipboard& operator=(const OpenedClipboard&) = delete;

    explicit operator bool() const { return m_open; }

private:
    const BOOL m_open;
};
