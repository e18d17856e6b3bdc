// The folder dialog: the program's loop keeps running, and every way of closing the dialog is reported.

#include "platform/clock.h"
#include "platform/folderdialog.h"

#include "controlsfixture.h"

#include <QApplication>
#include <QFileDialog>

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
