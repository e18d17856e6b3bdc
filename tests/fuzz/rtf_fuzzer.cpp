// Gives invented texts to the rich edit's text routines, and to a rich edit window that reads, lays out, paints and
// edits them.

#include "common/zri/controls/richedit/rtf_text.h"
#include "common/zri/controls/richedit/word_break.h"
#include "platform/editwindow.h"
#include "platform/environment.h"
#include "platform/messages.h"
#include "platform/text.h"

#include <algorithm>
#include <cstdlib>

namespace {

using namespace ZRILibrary;

void Require(bool condition)
{
    if (!condition)
        std::abort();
}

struct TextWindow {
    TextWindow()
    {
        Require(handle != nullptr);
        SendMessageW(handle, EM_AUTOURLDETECT, ~AURL_ENABLEEAURLS, 0);
    }
    ~TextWindow() { DestroyWindow(handle); }

    const HWND handle = CreateWindowExW(0, L"RICHEDIT50W", L"", WS_POPUP | WS_VISIBLE | ES_MULTILINE, 0, 0, 300, 200,
                                        nullptr, nullptr, nullptr, nullptr);
};

HWND Window()
{
    thread_local const TextWindow window; // destroyed at exit, before the thread's list of windows
    return window.handle;
}

// Returns the text that the window then holds.
std::wstring Show(const std::string& text)
{
    const HWND edit = Window();
    RichEditWindow(edit).SetText(text.c_str());
    UpdateWindow(edit);
    return RichEditWindow(edit).GetText({0, GetWindowTextLengthW(edit)});
}

// Each byte stands for a click and a key.
void Edit(std::string_view actions)
{
    constexpr WPARAM keys[]{VK_LEFT, VK_RIGHT, VK_UP, VK_DOWN, VK_HOME, VK_END, VK_NEXT, VK_BACK, VK_DELETE, VK_RETURN};
    for (const auto action : actions) {
        const auto number = uintptr_t(uint8_t(action));
        const LPARAM place = MAKELPARAM(number * 37 % 300, number % 100);
        SendMessageW(Window(), number % 3 ? WM_LBUTTONDOWN : WM_LBUTTONDBLCLK, MK_LBUTTON, place);
        SendMessageW(Window(), WM_LBUTTONUP, 0, place);
        SendMessageW(Window(), WM_KEYDOWN, keys[number % std::size(keys)], 0);
    }
    SendMessageW(Window(), EM_UNDO, 0, 0);
    UpdateWindow(Window());
}

// Plain text must come out of a template as it went in: none of it may act as RTF, at any scale.
void CheckTemplate(std::wstring text, int percent)
{
    std::erase_if(text, [](wchar_t character) { return character < L' ' || character > 0xFF; });
    const auto rtf = fill_rtf_template(L"{\\rtf1\\fs20 %s}", text);
    Require(rtf && Show(Utf8FromWide(scale_rtf_sizes(percent, *rtf))) == text);
}

void CheckWordBreaks(std::wstring_view text)
{
    const int count = int(text.size());
    for (int index = 0; index <= count; ++index) {
        const int left = word_break_proc(text.data(), index, count, WB_LEFT);
        const int right = word_break_proc(text.data(), index, count, WB_RIGHT);
        Require(left >= 0 && (left < index || index == 0));
        Require(right <= count && (right > index || index == count));
    }
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    SetEnvironmentVariableW(L"QT_LOGGING_RULES", L"*=false"); // it would warn of each unknown script
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    constexpr size_t wordBreakLength = 200; // the check takes quadratic time
    constexpr size_t actionCount = 4;
    const std::string bytes(reinterpret_cast<const char*>(data), size);
    const std::wstring text = WideFromUtf8(bytes);
    const int percent = int(size % 300);

    SendMessageW(Window(), EM_SETWORDBREAKPROC, 0, size % 2 ? reinterpret_cast<LPARAM>(&word_break_proc) : 0);
    Show(bytes);
    Edit(std::string_view(bytes).substr(size / 2, actionCount));
    const std::wstring asTemplate = fill_rtf_template(text, L"a-{b}\\c\r\nd").value_or(text);
    Show(Utf8FromWide(scale_rtf_sizes(percent, asTemplate)));
    CheckTemplate(text, percent);
    CheckWordBreaks(std::wstring_view(text).substr(0, wordBreakLength));
    return 0;
}
