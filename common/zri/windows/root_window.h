#pragma once
// Root windows: the main window, popups and dialogs. A root window loads its own layout, filters the messages of all
// windows inside it (keys, and clicks that close a popup), shows their tooltip and carries their item drags.
//
//     auto window = std::make_shared<ZriRootWindowBaseImpl>();
//     window->load_layout(L"main.xml");
//     window->show_centered();
//
// A main window derives from it and passes its own window class: {L"MainWnd", FrameStyle}.

#include "common/zri/windows/drag_state.h"
#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class ZriBackingWindow;

class ZriRootWindowBaseImpl : public ZriControlWindow {
public:
    using LayoutSource = std::function<HRESULT(ZriLoader& loader, const ItemListPtr& items)>;

    explicit ZriRootWindowBaseImpl(const WindowClass& windowClass = {L"ZRIRootWindow", PopupStyle});
    ~ZriRootWindowBaseImpl() override;

    // Replaces the items by those of a layout document and initialises the window, creating it first when needed.
    // Throws HRX when the document cannot be loaded; returns false when the window cannot be created.
    bool load_layout(const std::wstring& reference);
    // The same for a layout that `load` reads into the list with the given loader.
    bool load_layout(const LayoutSource& load);
    virtual bool Init(const std::wstring& layoutPath) { return load_layout(layoutPath); }
    // Gives a top-level window the size of its layout's "background_rect" and shows it in the middle of the screen.
    void show_centered(int showCommand = SW_SHOW);

    bool on_init() override;
    bool on_free() override;
    void create_scrollbars() override {} // root windows do not scroll
    void update_popup_position() override;
    void hide_popup(bool cancel) override;

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;
    BOOL PreTranslateMessage(MSG* message) override; // root_filter.cpp

    // --- Slots. Windows travel as numbers.

    // Shows, refreshes or removes the whitened picture behind a modal dialog.
    void update_wnd_back() { update_wnd_back(false); }
    void update_wnd_back(bool force);
    void set_focused_item(const std::wstring& path);
    // One tooltip at a time; an empty text removes it.
    void set_tooltip_text(int64_t window, const std::wstring& text);
    // Takes over the drag of a window inside this one. Both return 1 when the window has no control, else 0.
    LONG StartDnd(uint64_t source);
    LONG EndDnd(uint64_t source, LONG x, LONG y); // and drops at once, at a point of that window
    LONG DragDropInProgress();                    // 0 during a drag, else 1

protected:
    void DoPaint(HDC deviceContext) override;

private:
    void unload_layout();
    void OnSize();
    void OnSetFocus(HWND previous);
    LRESULT OnFocusChanged(HWND focused);
    LRESULT OnZriMessage(LPARAM code, HWND sender);
    HWND get_focus_item_window() const;
    void redraw_animated_children();
    void remove_tooltip();
    void release_companions();
    ControlPtr find_drag_source(HWND window);

    std::shared_ptr<ZriProviderList> m_providers;
    std::shared_ptr<ZriBackingWindow> m_backing;
    HWND m_tooltip = nullptr;
    ZriDragState m_dragState;
    bool m_redrawingChildren = false;
    SignalObject m_signalObject{this, L"ZriRootWindowBaseImpl"};
};

} // namespace ZRILibrary
