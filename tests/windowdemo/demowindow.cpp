#include "demowindow.h"

#include "look.h"
#include "pictures.h"
#include "platform/editwindow.h"
#include "platform/folderdialog.h"
#include "platform/windowpainting.h"

namespace {

constexpr int HeaderHeight = 56;

constexpr char RichText[] =
    R"({\rtf1 A {\b rich} text with {\i several} {\ul styles}.\par It reads links: https://example.org/help\par })";

std::wstring TextOf(HWND window)
{
    std::wstring text(size_t(GetWindowTextLengthW(window)) + 1, L'\0');
    text.resize(size_t(GetWindowTextW(window, text.data(), int(text.size()))));
    return text;
}

} // namespace

DemoWindow::DemoWindow(CMessageLoop& loop)
    : m_menu(loop, {L"Undo", L"Copy", L"Paste"})
    , m_openMenu(L"Menu",
                 [this] {
                     POINT corner{0, 34};
                     ClientToScreen(m_openMenu.GetWindowHandle(), &corner);
                     m_menu.Open(GetWindowHandle(), corner);
                 })
    , m_ask(L"Question", [this] { m_question.Ask(GetWindowHandle()); })
    , m_browse(L"Folder...", [this] { ChooseFolder(); })
    , m_close(L"Close", [this] { PostMessageW(GetWindowHandle(), WM_CLOSE, 0, 0); })
{
}

bool DemoWindow::Open()
{
    const HWND window = Create({L"DemoWindow", FrameStyle}, nullptr, 0, 0, L"Window layer");
    if (!window)
        return false;
    SetWindowPos(window, nullptr, 80, 60, Width, Height, SWP_NOZORDER);
    Fill();
    ShowWindow(window, SW_SHOW);
    SetFocus(m_name);
    return true;
}

void DemoWindow::Fill()
{
    m_name = AddControl(L"EDIT", ES_AUTOHSCROLL, L"Text", {24, 92, 224, 120});
    const HWND password =
        AddControl(L"EDIT", ES_AUTOHSCROLL | ES_PASSWORD, L"Password", {240, 92, 416, 120}, L"secret");
    AddTip(password, L"At least six characters.");
    AddControl(L"EDIT", ES_MULTILINE | ES_AUTOVSCROLL, L"Several lines", {24, 152, 416, 232},
               L"The first line\r\nand a second one that is long enough to be broken at the edge of the box");
    const HWND rich = AddControl(L"RICHEDIT50W", ES_MULTILINE | ES_READONLY, L"Rich text", {24, 264, 416, 344});
    SendMessageW(rich, EM_AUTOURLDETECT, AURL_ENABLEURL, 0);
    SendMessageW(rich, EM_SETEVENTMASK, 0, ENM_LINK);
    RichEditWindow(rich).SetText(RichText);
    m_date = AddControl(L"SysDateTimePick32", 0, L"Date", {24, 376, 224, 404});
    SYSTEMTIME day{};
    day.wYear = 2024;
    day.wMonth = 2;
    day.wDay = 29;
    SendMessageW(m_date, DTM_SETFORMATW, 0, reinterpret_cast<LPARAM>(L"dd.MM.yyyy"));
    SendMessageW(m_date, DTM_SETSYSTEMTIME, GDT_VALID, reinterpret_cast<LPARAM>(&day));
    AddTip(m_date, L"A day of the year. The arrow keys change the part under the caret.");
    const HWND label = AddControl(L"STATIC", 0, L"Label", {240, 376, 416, 404}, L"A text in a window");
    SendMessageW(label, WM_SETFONT, reinterpret_cast<WPARAM>(FontOf(10)), TRUE);

    const HWND window = GetWindowHandle();
    MoveWindow(m_list.Create(ScrollList::Class, window, WS_VISIBLE, WS_EX_ACCEPTFILES), 449, 265, 390, 138, TRUE);
    m_labels.push_back({L"A list of windows", {448, 264, 840, 404}});
    m_labels.push_back({L"Pictures and texts", {448, 92, 840, 242}});
    m_openMenu.Show(window, {24, 500, 124, 532});
    m_ask.Show(window, {136, 500, 236, 532});
    m_browse.Show(window, {248, 500, 348, 532});
    m_close.Show(window, {740, 500, 840, 532});
}

HWND DemoWindow::AddControl(const wchar_t* name, DWORD style, const std::wstring& label, RECT place,
                            const std::wstring& text)
{
    m_labels.push_back({label, place});
    InflateRect(&place, -2, -2); // inside the frame that the page draws
    const HWND control = CreateWindowExW(0, name, text.c_str(), ChildStyle.Apply(style | WS_VISIBLE), place.left,
                                         place.top, place.right - place.left, place.bottom - place.top,
                                         GetWindowHandle(), nullptr, nullptr, nullptr);
    SendMessageW(control, WM_SETFONT, reinterpret_cast<WPARAM>(FontOf(10)), FALSE);
    return control;
}

void DemoWindow::AddTip(HWND target, const wchar_t* text)
{
    const HWND tip =
        CreateWindowExW(0, L"tooltips_class32", nullptr, WS_POPUP | TTS_NOPREFIX, CW_USEDEFAULT, CW_USEDEFAULT,
                        CW_USEDEFAULT, CW_USEDEFAULT, GetWindowHandle(), nullptr, nullptr, nullptr);
    TOOLINFOW tool{.cbSize = sizeof(tool),
                   .uFlags = TTF_IDISHWND | TTF_SUBCLASS,
                   .hwnd = GetWindowHandle(),
                   .uId = reinterpret_cast<UINT_PTR>(target),
                   .rect = {},
                   .lpszText = text};
    SendMessageW(tip, TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool));
    SendMessageW(tip, TTM_SETMAXTIPWIDTH, 0, 220);
    SendMessageW(tip, TTM_ACTIVATE, TRUE, 0);
}

BOOL DemoWindow::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.Chain([&] {
        return PaintBuffered(window, message, wParam, result, [this](HDC context, const RECT&) { Paint(context); });
    });
    handlers.If(message == WM_LBUTTONDOWN && GET_Y_LPARAM(lParam) < HeaderHeight, // the header moves the window
                [&] { return SendMessageW(window, WM_NCLBUTTONDOWN, HTCAPTION, 0); });
    handlers.On(WM_COMMAND, [&] { OnCommand(HIWORD(wParam), reinterpret_cast<HWND>(lParam)); });
    handlers.On(WM_NOTIFY, [&] { OnNotify(*reinterpret_cast<const NMHDR*>(lParam)); });
    handlers.On(WM_DESTROY, [] { PostQuitMessage(0); });
    return handlers.Handled();
}

void DemoWindow::OnCommand(UINT code, HWND control)
{
    if (code != EN_CHANGE || control != m_name)
        return;
    const std::wstring text = TextOf(m_name);
    Report(L"text " + text);
    const EDITBALLOONTIP tip{.cbStruct = sizeof(tip),
                             .pszTitle = L"The text is too loud.",
                             .pszText = L"Leave the exclamation mark out. This balloon goes with the next key.",
                             .ttiIcon = TTI_WARNING};
    if (text.ends_with(L'!'))
        SendMessageW(m_name, EM_SHOWBALLOONTIP, 0, reinterpret_cast<LPARAM>(&tip));
}

void DemoWindow::OnNotify(const NMHDR& header)
{
    if (header.code == DTN_DATETIMECHANGE)
        Report(L"date " + TextOf(m_date));
    else if (header.code == EN_LINK && reinterpret_cast<const ENLINK&>(header).msg == WM_LBUTTONUP)
        Report(L"link clicked");
}

void DemoWindow::ChooseFolder()
{
    std::wstring folder = L"/usr";
    Report(::ChooseFolder(GetWindowHandle(), L"Select a folder", folder) ? L"folder " + folder : L"no folder");
}

void DemoWindow::Paint(HDC context)
{
    ::Fill(context, {0, 0, Width, Height}, Paper);
    ::Fill(context, {0, 0, Width, HeaderHeight}, Accent);
    Write(context, L"Window layer", {24, 0, Width, HeaderHeight}, FontOf(16, FW_LIGHT), Paper,
          DT_SINGLELINE | DT_VCENTER);
    for (const Labelled& part : m_labels) {
        Write(context, part.label, {part.place.left, part.place.top - 20, part.place.right, part.place.top - 2},
              FontOf(9, FW_SEMIBOLD), Accent, DT_SINGLELINE | DT_VCENTER);
        Frame(context, part.place, Line);
    }
    DrawPictures(context, {448, 92});
    Frame(context, {0, 0, Width, Height}, Accent);
}
