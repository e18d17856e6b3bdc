#pragma once
// The main window of the demonstration: one page with every kind of window and control that the layer has.

#include "button.h"
#include "menu.h"
#include "platform/messageloop.h"
#include "question.h"
#include "scrolllist.h"

#include <string>
#include <vector>

class DemoWindow : public CWindowImpl, public MessageHandling {
public:
    static constexpr int Width = 864;
    static constexpr int Height = 560;

    explicit DemoWindow(CMessageLoop& loop);
    bool Open(); // on failure, returns false and sets the last error

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    struct Labelled {
        std::wstring label;
        RECT place;
    };

    void Fill();
    HWND AddControl(const wchar_t* name, DWORD style, const std::wstring& label, RECT place,
                    const std::wstring& text = {});
    void AddTip(HWND target, const wchar_t* text);
    void Paint(HDC context);
    void OnCommand(UINT code, HWND control);
    void OnNotify(const NMHDR& header);
    void ChooseFolder();

    std::vector<Labelled> m_labels;
    HWND m_name = nullptr;
    HWND m_date = nullptr;
    ScrollList m_list;
    Menu m_menu;
    Question m_question;
    Button m_openMenu;
    Button m_ask;
    Button m_browse;
    Button m_close;
};
