#include "platform/clipboard.h"

#include "platform/qt/surface.h"
#include "platform/window.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QThread>

#include <optional>

using namespace QtLayer;

namespace {

std::optional<HWND> holder;

// Returns null and sets the last error unless the caller has opened the clipboard.
QClipboard* HeldClipboard()
{
    if (holder && QThread::currentThread() == qApp->thread())
        return QGuiApplication::clipboard();
    FailWith(ERROR_ACCESS_DENIED);
    return nullptr;
}

bool HoldsText(const QClipboard& clipboard)
{
    const QMimeData* const content = clipboard.mimeData();
    return content && content->hasText();
}

} // namespace

BOOL OpenClipboard(HWND owner)
{
    EnsureQtApplication();
    const bool heldByAnother = holder && *holder != owner && (!*holder || IsWindow(*holder));
    if (heldByAnother || QThread::currentThread() != qApp->thread())
        return FailWith(ERROR_ACCESS_DENIED);
    holder = owner;
    return TRUE;
}

BOOL CloseClipboard()
{
    if (!HeldClipboard())
        return FALSE;
    holder.reset();
    return TRUE;
}

BOOL EmptyClipboard()
{
    QClipboard* const clipboard = HeldClipboard();
    if (!clipboard)
        return FALSE;
    clipboard->clear();
    return TRUE;
}

BOOL SetClipboardData(UINT format, const std::wstring& text)
{
    QClipboard* const clipboard = HeldClipboard();
    if (!clipboard)
        return FALSE;
    if (format != CF_UNICODETEXT)
        return FailWith(ERROR_UNSUPPORTED_TYPE);
    clipboard->setText(QString::fromStdWString(text).replace("\r\n", "\n").replace('\r', '\n'));
    return TRUE;
}

BOOL GetClipboardData(UINT format, std::wstring& text)
{
    const QClipboard* const clipboard = HeldClipboard();
    if (!clipboard)
        return FALSE;
    if (format != CF_UNICODETEXT || !HoldsText(*clipboard))
        return FailWith(ERROR_NOT_FOUND);
    text = clipboard->text().toStdWString();
    return TRUE;
}

UINT EnumClipboardFormats(UINT format)
{
    const QClipboard* const clipboard = HeldClipboard();
    return clipboard && format == 0 && HoldsText(*clipboard) ? CF_UNICODETEXT : 0;
}
