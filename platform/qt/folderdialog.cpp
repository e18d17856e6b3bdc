#include "platform/folderdialog.h"

#include "platform/files.h"
#include "platform/messageloop.h"
#include "platform/process.h"
#include "platform/qt/application.h"
#include "platform/qt/qtwindow.h"
#include "platform/user/windowtable.h"

#include <QAbstractItemView>
#include <QAction>
#include <QApplication>
#include <QFileDialog>
#include <QPointer>
#include <QShortcut>

using namespace QtLayer;

namespace {

QWidget* WidgetOf(HWND window)
{
    const User::WindowPtr root = User::FindWindowObject(GetAncestor(window, GA_ROOT));
    return root ? dynamic_cast<QtWindow*>(root->native.get()) : nullptr;
}

class FolderDialog : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

protected:
    // Closes an open list or menu first: while one is open, Qt ignores that the owner gets the keyboard back.
    void done(int result) override
    {
        if (QWidget* const popup = QApplication::activePopupWidget())
            popup->close();
        QFileDialog::done(result);
    }
};

// For a folder that does not exist yet, returns its nearest existing parent; the dialog would start somewhere else.
QString NearestFolder(const std::wstring& folder)
{
    const QString path = QString::fromStdWString(DisplayPath(folder));
    QString nearest;
    // From the root down: a long text that was pasted by mistake ends at its first part that does not exist.
    for (qsizetype end = 0; end < path.size();) {
        const qsizetype slash = path.indexOf('/', end + 1);
        end = slash < 0 ? path.size() : slash;
        const QString parent = path.left(end);
        if (!QFileInfo(parent).isDir())
            break;
        nearest = parent;
    }
    return nearest;
}

// Qt's own dialog can also delete and move folders, which here happens only by mistake. Its read-only option would take
// "New Folder" away too.
void ProtectFolders(const QFileDialog& dialog)
{
    for (QShortcut* const key : dialog.findChildren<QShortcut*>())
        if (key->key() == QKeySequence::Delete)
            key->setEnabled(false);
    if (QAction* const menuItem = dialog.findChild<QAction*>("qt_delete_action"))
        menuItem->setVisible(false);
    for (const char* const folders : {"listView", "treeView"})
        if (auto* const view = dialog.findChild<QAbstractItemView*>(folders))
            view->setDragDropMode(QAbstractItemView::NoDragDrop);
}

// Runs the program's own message loop, so that messages and timers continue while the dialog is open.
void RunUntilClosed(const QPointer<QFileDialog>& dialog)
{
    const auto wakeLoop = [thread = GetCurrentThreadId()] { PostThreadMessageW(thread, WM_NULL, 0, 0); };
    QObject::connect(dialog, &QDialog::finished, wakeLoop);
    QObject::connect(dialog, &QObject::destroyed, wakeLoop); // destroyed with the owner's window
    dialog->show();
    CMessageLoop loop;
    MSG message;
    while (dialog && dialog->isVisible())
        if (!loop.RunOnce(message)) {
            PostQuitMessage(int(message.wParam));
            return;
        }
}

} // namespace

BOOL ChooseFolder(HWND owner, const std::wstring& title, std::wstring& folder)
{
    if (!HasDisplay())
        return FailWith(ERROR_REQUIRES_INTERACTIVE_WINDOWSTATION);
    const QPointer<QFileDialog> dialog =
        new FolderDialog(WidgetOf(owner), QString::fromStdWString(title), NearestFolder(folder));
    dialog->setFileMode(QFileDialog::Directory);
    dialog->setOption(QFileDialog::ShowDirsOnly);
    ProtectFolders(*dialog);
    dialog->setWindowModality(Qt::ApplicationModal);
    RunUntilClosed(dialog);
    const bool chosen = dialog && dialog->result() == QDialog::Accepted && !dialog->selectedFiles().isEmpty();
    if (chosen)
        folder = dialog->selectedFiles().front().toStdWString();
    delete dialog;
    return chosen || FailWith(ERROR_CANCELLED);
}
