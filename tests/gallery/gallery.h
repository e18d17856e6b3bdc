#pragma once
// A window with a page for each part of the UI library. A page is a static object in a file of this folder:
//
//     const GalleryPage page{L"Slider", R"(<volume control.type="slider" size="300,40"/>)"};
//
// Layouts are written in the notation of tests/zri/support/shortlayout.h.

#include "common/zri/windows/root_window.h"
#include "tests/zri/support/shortlayout.h"

#include <map>
#include <optional>

struct GalleryPage {
    using Prepare = void (*)(ZRILibrary::ZriRootWindowBaseImpl& window);

    // `items` stand in a column that follows the window's size, 660 x 524 at first. They may use the templates
    // "\caption", "\text" and "\button" (its label is the attribute "value"). `nodes` are further top-level nodes.
    // `prepare` runs once the page is loaded.
    GalleryPage(const wchar_t* title, std::string items, std::string nodes = {}, Prepare prepare = nullptr);

    static const std::map<std::wstring, const GalleryPage*>& All();

    const std::string items;
    const std::string nodes;
    const Prepare prepare;
};

class GalleryWindow final : public ZRILibrary::ZriRootWindowBaseImpl {
public:
    GalleryWindow() : ZriRootWindowBaseImpl({L"Gallery", FrameStyle}) {}

    void ShowPage(const std::wstring& title); // throws when there is no such page or it does not load

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    std::optional<LayoutFile> m_file;
    SignalObject m_signalObject{this, L"GalleryWindow"};
};
