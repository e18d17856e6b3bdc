#include "question.h"

#include "look.h"
#include "platform/windowpainting.h"

namespace {

constexpr RECT Place{232, 190, 632, 370};

} // namespace

Question::Question() : m_yes(L"Yes", [this] { Answer(L"yes"); }), m_no(L"No", [this] { Answer(L"no"); })
{
}

void Question::Ask(HWND page)
{
    TakePicture(page);
    m_focusBefore = GetFocus();
    const HWND window = Create({L"DemoQuestion", ChildStyle}, page);
    m_yes.Show(window, {Place.right - 220, Place.bottom - 48, Place.right - 120, Place.bottom - 16});
    m_no.Show(window, {Place.right - 112, Place.bottom - 48, Place.right - 16, Place.bottom - 16});
    SetWindowPos(window, HWND_TOP, 0, 0, m_page.GetWidth(), m_page.GetHeight(), SWP_SHOWWINDOW);
    SetFocus(m_yes.GetWindowHandle());
    Report(L"question open");
}

void Question::TakePicture(HWND page)
{
    RECT client{};
    GetClientRect(page, &client);
    m_page.Create(client.right, client.bottom);
    const HDC context = m_page.GetDC();
    SendMessageW(page, WM_PRINT, reinterpret_cast<WPARAM>(context), PRF_CLIENT | PRF_CHILDREN | PRF_ERASEBKGND);
    CImage shade;
    shade.Create(1, 1);
    shade.AlphaBlend(context, client, {0, 0, 1, 1}, 110);
    m_page.ReleaseDC();
}

BOOL Question::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM, LRESULT& result, DWORD)
{
    MessageMap handlers(*this, message, result);
    handlers.Chain([&] {
        return PaintBuffered(window, message, wParam, result, [this](HDC context, const RECT&) { Paint(context); });
    });
    handlers.On(WM_LBUTTONDOWN, [] { Report(L"the page is covered"); });
    return handlers.Handled();
}

void Question::Paint(HDC context)
{
    const RECT whole{0, 0, m_page.GetWidth(), m_page.GetHeight()};
    m_page.Draw(context, whole, whole);
    Fill(context, Place, Paper);
    Frame(context, Place, Accent);
    Write(context, L"Remove the unfinished package?",
          {Place.left + 24, Place.top + 20, Place.right - 24, Place.top + 50}, FontOf(14, FW_LIGHT), Accent,
          DT_SINGLELINE | DT_VCENTER);
    Write(context, L"1.2 GB are on the disk already. They would have to be fetched again when you change your mind.",
          {Place.left + 24, Place.top + 60, Place.right - 24, Place.bottom - 60}, FontOf(10), Ink, DT_WORDBREAK);
}

void Question::Answer(const std::wstring& answer)
{
    DestroyWindow(GetWindowHandle());
    SetFocus(m_focusBefore);
    Report(L"answered " + answer);
}
