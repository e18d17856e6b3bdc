#include "common/zri/app/message_boxes.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/controlcore/dialog_wrapper.h"
#include "common/zri/controls/common/ui_utils.h"
#include "platform/clipboard.h"
#include "tests/zri/support/layoutfixture.h"

#include <future>

namespace {

using namespace ZRILibrary;

class MessageBoxes : public LayoutFixture {
protected:
    MessageBoxes()
    {
        Load(R"(<layout background_rect="0,0,864,560">
                    <missing_file class="shape" rect="10,10,80,30" active="1" customdata="/no/such/file">
                        <onclick action="link_shell_open"/>
                    </missing_file>
                    <broken_dialog class="shape" rect="10,50,80,30" active="1">
                        <onclick action="show_dialog"><params template="file://no_such_layout.xml"/></onclick>
                    </broken_dialog>
                </layout>)");
    }

    bool IsOpen() const { return Root().get_popup_item() && is_message_box_window(Root().get_popup_item()->hwnd); }
    std::wstring Message() const { return Item(L"message_text")->get_window_text(); }
    bool HasIcon(const std::wstring& file) const { return Item(L"icon")->props.text.ends_with(file); }

    std::wstring Buttons() const
    {
        std::wstring labels;
        for (const ItemPtr& button : *Item(L"button_panel")->children)
            if (button->is_active() && button->is_visible())
                labels += L"[" + button->find_child(L"text")->props.text + L"]";
        return labels;
    }

    DialogResult Ask(int kind, std::function<void()> answer)
    {
        Later(std::move(answer));
        return Root().message_box_of_kind(L"Stop?", kind, {}, true);
    }

    static std::wstring Clipboard()
    {
        const OpenedClipboard clipboard(nullptr);
        std::wstring text;
        GetClipboardData(CF_UNICODETEXT, text);
        return text;
    }
};

TEST_F(MessageBoxes, EachKindHasItsIconAndButtons)
{
    const struct {
        int kind;
        const wchar_t* icon;
        const wchar_t* buttons;
    } cases[] = {
        {MessageBoxInfo, L"info.png", L"[OK]"},
        {MessageBoxWarning, L"warning.png", L"[OK]"},
        {MessageBoxError, L"error.png", L"[OK]"},
        {MessageBoxDone, L"done.png", L"[Ok]"},
        {MessageBoxOkCancel, L"question.png", L"[OK][Cancel]"},
        {MessageBoxYesNo, L"question.png", L"[Yes][No]"},
        {7, L"info.png", L"[OK]"},
    };
    for (const auto& [kind, icon, buttons] : cases) {
        SCOPED_TRACE(kind);
        ASSERT_TRUE(Root().message_box(L"message", kind));
        RunPending();
        ASSERT_TRUE(IsOpen());
        EXPECT_TRUE(HasIcon(icon));
        EXPECT_EQ(Buttons(), buttons);
        for (const wchar_t* const picture : {L"icon", L"cmd_Yes"})
            EXPECT_LT(See().Count(RGB(0xFF, 0xFF, 0xFF), Place(picture)), 1000U) << "the picture is drawn";
        Click(L"cmd_Yes");
        EXPECT_FALSE(IsOpen());
    }
    EXPECT_EQ(CountLogged(L"| WARN") + LoggedErrors().size(), 0U);
}

TEST_F(MessageBoxes, AreAnsweredByMouseAndKeyboard)
{
    const auto keys = [this](std::vector<std::string> names) {
        return [this, names = std::move(names)] {
            for (const std::string& name : names)
                Press(name);
        };
    };
    EXPECT_EQ(Ask(MessageBoxYesNo, [&] { Click(L"cmd_Yes"); }), DialogResult::Accepted);
    EXPECT_EQ(Ask(MessageBoxYesNo, [&] { Click(L"cmd_No"); }), DialogResult::Rejected);
    EXPECT_EQ(Ask(MessageBoxOkCancel, [&] { Click(L"cmd_Cancel"); }), DialogResult::Cancelled);
    // The default button has the focus first.
    for (const char* const click : {"Return", "Space"}) {
        EXPECT_EQ(Ask(MessageBoxYesNo, keys({click})), DialogResult::Accepted);
        for (const char* const toNext : {"Tab", "Right"}) {
            EXPECT_EQ(Ask(MessageBoxYesNo, keys({toNext, click})), DialogResult::Rejected);
            EXPECT_EQ(Ask(MessageBoxOkCancel, keys({toNext, click})), DialogResult::Cancelled);
        }
    }
    // From the text, Enter closes a message but does not answer a question.
    EXPECT_EQ(Ask(MessageBoxInfo, keys({"Shift+Tab", "Return"})), DialogResult::Accepted);
    EXPECT_EQ(Ask(MessageBoxYesNo, keys({"Shift+Tab", "Return", "Esc"})), DialogResult::Cancelled);
    for (const char* const focus : {"Shift+Tab", "Tab"})
        EXPECT_EQ(Ask(MessageBoxYesNo, keys({focus, "Esc"})), DialogResult::Cancelled);
    EXPECT_FALSE(IsOpen());
}

TEST_F(MessageBoxes, ASecondBoxDoesNotReplaceTheFirst)
{
    ASSERT_TRUE(Root().message_box(L"first", MessageBoxInfo));
    EXPECT_FALSE(Root().message_box(L"second", MessageBoxError));
    EXPECT_EQ(message_box_of_kind(L"third", MessageBoxYesNo), DialogResult::Rejected);
    EXPECT_EQ(Message(), L"first");
}

TEST_F(MessageBoxes, CopyTheirMessage)
{
    Root().message_box(L"two\r\nlines", MessageBoxError);
    for (const char* const keys : {"Ctrl+C", "Ctrl+Ins"}) {
        UI_Utils::SetClipboardText(nullptr, L"old");
        Press("C");
        EXPECT_EQ(Clipboard(), L"old");
        Press(keys);
        EXPECT_EQ(Clipboard(), L"two\nlines");
    }
    {
        const OpenedClipboard heldByAnother(Root().get_hwnd());
        Press("Ctrl+C");
        EXPECT_EQ(LoggedErrors().size(), 1U);
    }

    const RECT text = Place(L"message_text");
    DoubleClick({text.left + 8, text.top + 8});
    Press("Ctrl+C");
    EXPECT_EQ(Clipboard(), L"two");
    EXPECT_TRUE(IsOpen());
}

TEST_F(MessageBoxes, EscapeClosesTheContextMenuBeforeTheBox)
{
    Root().message_box(L"message", MessageBoxError);
    RunPending();
    const ZriControlBase& text = ControlAt(L"message_text");
    Click(L"message_text", Button::Right);
    ASSERT_TRUE(text.is_popup_visible());
    Press("Esc");
    ASSERT_TRUE(IsOpen());
    EXPECT_FALSE(text.is_popup_visible());
    Press("Esc");
    EXPECT_FALSE(IsOpen());
}

TEST_F(MessageBoxes, FiveLinesFitAndMoreScroll)
{
    for (const auto& [message, scrolls] : {std::pair{L"1\n2\n3\n4\n5", false}, {L"1\n2\n3\n4\n5\n6", true}}) {
        Root().message_box(message, MessageBoxInfo);
        RunPending();
        EXPECT_EQ(ControlAt(L"message_text").get_scrollbar_item(SB_VERT)->is_visible(), scrolls);
        EXPECT_LT(Place(L"message_text").bottom, Place(L"cmd_Yes").top);
        Press("Esc");
    }
}

TEST_F(MessageBoxes, TheDialogWrapperGivesThemAnotherSize)
{
    const auto dialog = zri::dialogs::create_dialog(&Root(), L"file://yesno_message_box.xml");
    ASSERT_TRUE(dialog);
    dialog->set_item_text(L"message_text", L"Resume later?");
    dialog->set_size(600, 300);
    Later([&] {
        EXPECT_EQ(Message(), L"Resume later?");
        EXPECT_EQ(Place(L"cmd_No").right, (864 + 600) / 2 - 28);
        EXPECT_EQ(Place(L"cmd_No").bottom, (560 + 300) / 2 - 18);
        Click(L"cmd_No");
    });
    EXPECT_EQ(dialog->exec(), DialogResult::Rejected);
}

TEST_F(MessageBoxes, AnotherThreadWaitsForTheAnswer)
{
    std::function<void()> answer = [&] {
        if (!IsOpen())
            return Later(answer);
        EXPECT_EQ(Message(), L"from a worker");
        EXPECT_TRUE(HasIcon(L"warning.png"));
        Click(L"cmd_Yes");
    };
    Later(answer);
    auto worker = std::async(std::launch::async, [] { return message_box_of_kind(L"from a worker", 7); });
    ASSERT_TRUE(RunUntil([&] { return worker.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }));
    EXPECT_EQ(worker.get(), DialogResult::Accepted);

    show_hres_message_box(E_INVALIDARG, 0, true);
    ASSERT_TRUE(RunUntil([&] { return IsOpen(); }));
    EXPECT_TRUE(HasIcon(L"error.png"));
}

TEST_F(MessageBoxes, ReportASlotThatThrows)
{
    Click(L"broken_dialog");
    ASSERT_TRUE(RunUntil([&] { return IsOpen(); }));
    EXPECT_TRUE(HasIcon(L"error.png"));
    EXPECT_NE(Message().find(L"no_such_layout.xml"), std::wstring::npos) << Message();
    Click(L"cmd_Yes");
    EXPECT_FALSE(IsOpen());
}

TEST_F(MessageBoxes, ReportALinkThatFails)
{
    Click(L"missing_file");
    ASSERT_TRUE(IsOpen());
    EXPECT_TRUE(HasIcon(L"warning.png"));
    EXPECT_TRUE(Message().ends_with(L"\r/no/such/file")) << Message();
    Click(L"cmd_Yes");
    EXPECT_FALSE(IsOpen());
}

} // namespace
