// The clipboard: ownership, content, and its use by the text boxes.

#include "platform/clipboard.h"

#include "controlsfixture.h"
#include "platform/editwindow.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>

#include <thread>

namespace {

class ClipboardTest : public ControlsTest {
protected:
    std::vector<UINT> Formats()
    {
        const OpenedClipboard clipboard(parent);
        std::vector<UINT> formats;
        for (UINT format = EnumClipboardFormats(0); format; format = EnumClipboardFormats(format))
            formats.push_back(format);
        return formats;
    }
};

TEST_F(ClipboardTest, ListsOnlyWhatIsThere)
{
    ASSERT_TRUE(OpenClipboard(parent));
    EXPECT_TRUE(EmptyClipboard());
    EXPECT_EQ(EnumClipboardFormats(0), 0u);
    std::wstring text;
    EXPECT_FALSE(GetClipboardData(CF_UNICODETEXT, text));
    EXPECT_FALSE(SetClipboardData(CF_TEXT, L"bytes"));
    EXPECT_TRUE(SetClipboardData(CF_UNICODETEXT, L"Zeile 1\rZeile 2\r\n\u2713"));
    EXPECT_TRUE(GetClipboardData(CF_UNICODETEXT, text));
    EXPECT_EQ(text, L"Zeile 1\nZeile 2\n\u2713");
    EXPECT_TRUE(CloseClipboard());
    EXPECT_EQ(Formats(), std::vector{CF_UNICODETEXT});
    EXPECT_EQ(QGuiApplication::clipboard()->text().toStdWString(), text) << "what other programs get";

    // An empty string counts as text; an image does not.
    ASSERT_TRUE(OpenClipboard(parent));
    EmptyClipboard();
    EXPECT_TRUE(SetClipboardData(CF_UNICODETEXT, L""));
    CloseClipboard();
    EXPECT_EQ(Formats(), std::vector{CF_UNICODETEXT});
    QGuiApplication::clipboard()->setImage(QImage(4, 4, QImage::Format_RGB32));
    EXPECT_TRUE(Formats().empty());
}

TEST_F(ClipboardTest, BelongsToOneWindowAtATime)
{
    const HWND edit = Create(L"EDIT", 0, L"from the box");
    EditWindow(edit).SelectAll();
    QGuiApplication::clipboard()->setText("before");
    ASSERT_TRUE(OpenClipboard(parent));
    EXPECT_FALSE(OpenClipboard(edit));
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
    for (const UINT message : {WM_COPY, WM_PASTE, WM_CUT})
        SendMessageW(edit, message, 0, 0);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "before");
    EXPECT_EQ(TextOf(edit), L"from the box");
    CloseClipboard();
    EXPECT_FALSE(EmptyClipboard()) << "nobody holds it";

    ASSERT_TRUE(OpenClipboard(edit));
    DestroyWindow(edit);
    EXPECT_TRUE(OpenClipboard(parent)) << "its holder is gone";
    CloseClipboard();
    std::thread([] { EXPECT_FALSE(OpenClipboard(nullptr)); }).join();
}

TEST_F(ClipboardTest, TakesAndGivesTheTextOfEditCommands)
{
    for (const wchar_t* const name : {L"EDIT", L"RICHEDIT50W"}) {
        const HWND edit = Create(name, 0, L"word");
        const auto run = [edit, rich = name[0] == L'R'](UINT id) {
            return rich ? RichEditWindow(edit).HandleCommand(WM_COMMAND, id)
                        : EditWindow(edit).HandleCommand(WM_COMMAND, id);
        };
        for (const UINT id : {ID_EDIT_SELECT_ALL, ID_EDIT_CUT, ID_EDIT_PASTE, ID_EDIT_PASTE})
            EXPECT_TRUE(run(id));
        EXPECT_EQ(TextOf(edit), L"wordword");
        EXPECT_TRUE(run(ID_EDIT_UNDO));
        EXPECT_EQ(TextOf(edit), L"word");
        EXPECT_EQ(run(ID_EDIT_REDO), name[0] == L'R');
        EXPECT_EQ(TextOf(edit), name[0] == L'R' ? L"wordword" : L"word");
        EXPECT_TRUE(run(ID_EDIT_CLEAR_ALL));
        EXPECT_EQ(TextOf(edit), L"");
        EXPECT_FALSE(run(7));
        DestroyWindow(edit);
    }
}

} // namespace
