#pragma once
// The wizard's window in this process, with a sample site and a user.

#include "tests/wizard/sitefixture.h"
#include "tests/zri/support/layoutfixture.h"
#include "tools/appliancedownloader/downloaderui/wizard/downloadmanagerwnd.h"

constexpr wchar_t Yes[] = L"cmd_Yes";
constexpr wchar_t No[] = L"cmd_No";

class Wizard : public LayoutFixture, protected SiteFixture {
protected:
    Wizard() { Launch(); }
    ~Wizard() override { Close(); }

    void Launch()
    {
        Close();
        const auto window = std::make_shared<CDownloadManagerWnd>();
        window->Open();
        Show(window);
    }

    bool Shows(const std::wstring& path) const { return Root().can_take_focus(Item(path)); }
    bool Appears(const std::wstring& path)
    {
        return RunUntil([&] { return Shows(path); });
    }
    bool IsClosed()
    {
        return RunUntil([&] { return !Root().is_window(); });
    }
    std::wstring Text(const std::wstring& path) const { return Item(path)->get_window_text(); }

    void OpenSettings()
    {
        Click(L"virtual_panel");
        ASSERT_TRUE(Appears(L"settings_page/btn_back"));
    }
    void TypeFolder(const std::string& folder)
    {
        Click(L"edit");
        Press("Ctrl+A");
        Press("Backspace");
        Type(WideFromUtf8(folder));
    }
    void Download(const std::string& folder)
    {
        OpenSettings();
        TypeFolder(folder);
        Click(L"btn_download");
    }
    // The download hangs at 75 %, until the faults are cleared and it is started again.
    void DownloadMost()
    {
        m_site.AddFault(LastFragment, Stall);
        Download(m_target);
        ASSERT_TRUE(RunUntil([&] { return Text(L"percent") == L"75%"; }));
    }
    void DownloadAndFail()
    {
        m_site.AddFault(LastFragment, {Fault::Kind::Status, 503});
        Download(m_target);
        ASSERT_TRUE(Appears(L"btn_retry"));
    }
    void ClickAndAnswer(const wchar_t* button, const wchar_t* answer)
    {
        EXPECT_TRUE(WithQuestion([&] { Click(button); }, [&] { Click(answer); }));
    }
    // Runs `reply` inside the question that `action` opens, however late it opens. Returns false when none does.
    bool WithQuestion(const std::function<void()>& action, const std::function<void()>& reply)
    {
        bool actionEnded = false;
        std::optional<bool> asked;
        const std::function<void()> look = [&] {
            if (actionEnded) {
                asked = false;
            } else if (IsBoxOpen(true)) {
                asked = true;
                reply();
            } else {
                Later(look);
            }
        };
        Later(look);
        action();
        actionEnded = true;
        RunUntil([&] { return asked.has_value(); });
        return asked.value();
    }
    // Closes the next error box, however late it opens, and keeps its text.
    void CloseNextError()
    {
        Later([this] {
            if (!IsBoxOpen(false))
                return CloseNextError();
            m_error = Text(L"message_text");
            Click(Yes);
        });
    }

    std::wstring m_error;

private:
    bool IsBoxOpen(bool withChoice) const
    {
        try {
            return Item(No)->is_visible() == withChoice;
        } catch (const std::runtime_error&) {
            return false;
        }
    }
};
