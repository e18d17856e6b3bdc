// The folder dialog: the program's loop keeps running, and every way of closing the dialog is reported.

#include "platform/clock.h"
#include "platform/folderdialog.h"

#include "controlsfixture.h"

#include <QAction>
#include <QApplication>
#include <QFileDialog>
#include <QMessageBox>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeView>

namespace {

class FolderDialogTest : public ControlsTest {
protected:
    static QFileDialog* Dialog() { return qobject_cast<QFileDialog*>(QApplication::activeModalWidget()); }

    // Runs the user's action from the program's own loop once the dialog is open.
    static void WhenOpen(void (*act)())
    {
        static void (*action)();
        action = act;
        SetTimer(nullptr, 0, 10, [](HWND, UINT, UINT_PTR id, DWORD) {
            if (!Dialog())
                return;
            KillTimer(nullptr, id);
            action();
        });
    }

    std::wstring folder = L"\\tmp\\still\\to be made\\";
};

TEST_F(FolderDialogTest, GivesTheChosenFolder)
{
    WhenOpen([] {
        EXPECT_EQ(Dialog()->directory().absolutePath(), "/tmp");
        Dialog()->setDirectory("/usr");
        static_cast<QDialog*>(Dialog())->accept();
    });
    EXPECT_TRUE(ChooseFolder(parent, L"Select a folder", folder));
    EXPECT_EQ(folder, L"/usr");
}

TEST_F(FolderDialogTest, OpensAtOnceForALongTextThatWasPastedByMistake)
{
    for (int word = 0; word < 100'000; ++word)
        folder += L"words\\";
    const uint64_t start = GetTickCount64();
    WhenOpen([] {
        EXPECT_EQ(Dialog()->directory().absolutePath(), "/tmp");
        Dialog()->reject();
    });
    EXPECT_FALSE(ChooseFolder(parent, L"Select a folder", folder));
    EXPECT_LT(GetTickCount64() - start, 5000u);
}

TEST_F(FolderDialogTest, CannotDeleteOrMoveAFolder)
{
    const QTemporaryDir parentFolder;
    const QString precious = parentFolder.filePath("precious");
    QDir().mkdir(precious);
    folder = precious.toStdWString();
    WhenOpen([] {
        Dialog()->setViewMode(QFileDialog::Detail);
        Dialog()->setDirectory(QFileInfo(Dialog()->directory().path()).path());
        auto* const view = Dialog()->findChild<QTreeView*>("treeView");
        const auto row = [view] { return view->model()->index(0, 0, view->rootIndex()); };
        ASSERT_TRUE(QTest::qWaitFor([&] { return row().isValid(); }));
        view->setCurrentIndex(row());
        view->setFocus();

        QStringList menuItems;
        QTimer user; // agrees to everything, and looks at the menu
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
                question->button(QMessageBox::Yes)->click();
            if (QWidget* const menu = QApplication::activePopupWidget()) {
                for (const QAction* const item : menu->actions())
                    if (item->isVisible() && !item->isSeparator())
                        menuItems.append(item->text());
                menu->close();
            }
        });
        user.start(10);
        QTest::keyClick(view, Qt::Key_Delete);
        emit view->customContextMenuRequested(view->visualRect(row()).center());
        EXPECT_EQ(menuItems.join(' '), "&Rename Show &hidden files &New Folder");
        EXPECT_FALSE(view->dragEnabled());
        Dialog()->reject();
    });
    EXPECT_FALSE(ChooseFolder(parent, L"Select a folder", folder));
    EXPECT_TRUE(QFileInfo::exists(precious));
}

TEST_F(FolderDialogTest, EndsWithoutAChoice)
{
    WhenOpen([] { Dialog()->reject(); });
    EXPECT_FALSE(ChooseFolder(parent, L"Select a folder", folder));
    EXPECT_EQ(GetLastError(), ERROR_CANCELLED);
    EXPECT_EQ(folder, L"\\tmp\\still\\to be made\\");

    // The program quits meanwhile: the outer loop must receive WM_QUIT.
    WhenOpen([] { PostQuitMessage(5); });
    EXPECT_FALSE(ChooseFolder(parent, L"Select a folder", folder));
    MSG message;
    while (GetMessageW(&message, nullptr, 0, 0)) {
    }
    EXPECT_EQ(message.wParam, 5u);

    // Destroying the owner's window closes the dialog.
    static HWND owner;
    owner = parent;
    WhenOpen([] { DestroyWindow(owner); });
    EXPECT_FALSE(ChooseFolder(parent, L"Select a folder", folder));
    EXPECT_EQ(Dialog(), nullptr);
}

} // namespace
