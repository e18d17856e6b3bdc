#pragma once
// What the tests of the window classes share.

#include "common/zri/app/window_relations.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/process.h"
#include "tests/zri/support/layoutfixture.h"

constexpr COLORREF Red = RGB(0xFF, 0, 0);
constexpr COLORREF Blue = RGB(0, 0, 0xFF);
constexpr COLORREF White = RGB(0xFF, 0xFF, 0xFF);

// The top-level windows of this thread and all their descendants.
inline size_t CountWindows()
{
    size_t count = 0;
    const auto add = [](HWND window, LPARAM sum) -> BOOL {
        *reinterpret_cast<size_t*>(sum) += 1 + ZRILibrary::find_windows(
                                                   window, [](HWND) { return true; }, ZRILibrary::FindChildren)
                                                   .size();
        return TRUE;
    };
    EnumThreadWindows(GetCurrentThreadId(), add, reinterpret_cast<LPARAM>(&count));
    return count;
}
