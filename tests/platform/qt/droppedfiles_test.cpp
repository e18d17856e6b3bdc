// Files dropped on a window.

#include "platform/windowimpl.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>
#include <QWidget>

#include <string>
#include <vector>

namespace {

class Board : public CWindowImpl, public MessageHandling {
public:
    BOOL ProcessWindowMessage(HWND, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD) override
    {
        MessageMap handlers(*this, message, result);
        handlers.On(WM_DROPFILES, [&] { TakeFiles(reinterpret_cast<HDROP>(wParam)); });
        return handlers.Handled();
    }

    std::vector<std::wstring> files;
    POINT point{};
    BOOL inside = FALSE;

private:
    void TakeFiles(HDROP drop)
    {
        inside = DragQueryPoint(drop, &point);
        for (UINT index = 0; index < DragQueryFileW(drop, 0xFFFFFFFF, nullptr, 0); ++index) {
            std::wstring path(DragQueryFileW(drop, index, nullptr, 0), L'\0');
            DragQueryFileW(drop, index, path.data(), UINT(path.size() + 1));
            files.push_back(path);
        }
        DragFinish(drop);
    }
};

TEST(DroppedFiles, ReachTheWindowThatAcceptsThem)
{
    Board main;
    Board board;
    const HWND window = main.Create({L"TestMain", PopupStyle}, nullptr);
    SetWindowPos(window, nullptr, 10, 20, 300, 200, 0);
    MoveWindow(board.Create({L"TestBoard", ChildStyle}, window, WS_VISIBLE, WS_EX_ACCEPTFILES), 50, 60, 100, 100, TRUE);
    ShowWindow(window, SW_SHOW);
    QObject* const screen = QApplication::topLevelWidgets().front(); // called directly: Qt requires a drag in progress

    QMimeData dragged;
    dragged.setUrls({QUrl::fromLocalFile("/tmp/a b.xml"), QUrl("https://example.org/"), QUrl::fromLocalFile("/x")});
    const auto accepted = [&](QPoint place) {
        QDragMoveEvent event(place, Qt::CopyAction, &dragged, Qt::LeftButton, Qt::NoModifier);
        screen->event(&event);
        return event.isAccepted();
    };
    EXPECT_FALSE(accepted({10, 10}));
    EXPECT_TRUE(accepted({60, 80}));
    QDropEvent drop({60, 80}, Qt::CopyAction, &dragged, Qt::LeftButton, Qt::NoModifier);
    screen->event(&drop);
    for (MSG message; PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);)
        DispatchMessageW(&message);
    EXPECT_EQ(board.files, (std::vector<std::wstring>{L"/tmp/a b.xml", L"/x"}));
    EXPECT_TRUE(board.inside);
    EXPECT_EQ(board.point.x, 10);
    EXPECT_EQ(board.point.y, 20);
    EXPECT_TRUE(main.files.empty());
}

} // namespace
