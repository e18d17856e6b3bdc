#pragma once
// The clipboard that the user's programs share. It holds text.
//
// Only the thread with the windows uses it, and opens it first: the other calls fail with ERROR_ACCESS_DENIED when it
// is not open.

#include "platform/errors.h"
#include "platform/windowtypes.h"

#include <string>

constexpr UINT CF_TEXT = 1; // bytes in an old code page: never there
constexpr UINT CF_UNICODETEXT = 13;

// Fails with ERROR_ACCESS_DENIED while another window of this program holds the clipboard. A null owner is nobody in
// particular.
BOOL OpenClipboard(HWND owner);
BOOL CloseClipboard();
BOOL EmptyClipboard(); // comes before SetClipboardData
// Line ends become those of the machine. ERROR_UNSUPPORTED_TYPE for other formats than CF_UNICODETEXT.
BOOL SetClipboardData(UINT format, const std::wstring& text);
BOOL GetClipboardData(UINT format, std::wstring& text);
// The format after the given one, 0 for the first; 0 at the end. Lists what is there, not what it could be turned into.
UINT EnumClipboardFormats(UINT format);

// Holds the clipboard for the length of a scope.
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
