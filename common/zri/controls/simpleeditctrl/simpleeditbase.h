#pragma once
// What the simple edit and the rich edit share: a window built on a system text control, its font, the six edit
// commands, and the context menu of "edit_context_menu.xml" that offers them.

#include "common/zri/graphics/gdi_scopes.h"
#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class SimpleEditControlBase : public ZriControlWindow {
public:
    virtual bool CanUndo();
    virtual bool CanCut() { return has_selection(); }
    virtual bool CanCopy() { return has_selection(); }
    virtual bool CanPaste();
    virtual bool CanClear() { return has_selection(); }
    virtual bool CanSelectAll();

    // Each sends its ID_EDIT_* command to the window. A derived control lists them in its slot table: the menu calls
    // them by name.
    virtual void OnUndo();
    virtual void OnCut();
    virtual void OnCopy();
    virtual void OnPaste();
    virtual void OnDelete();
    virtual void OnSelectAll();

    // The window's text. Before the window exists: the property "value", or without properties the item's text.
    std::wstring GetStringValue() override;
    void SetStringValue(const std::wstring& value) override { set_window_text(value); }

    bool on_init() override; // takes over the font of the host item
    // The control keeps a copy of the font. A null handle changes nothing.
    virtual void set_font(HFONT font);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map = 0) override;

protected:
    explicit SimpleEditControlBase(const WindowClass& windowClass);

    // The ES_* styles that the property "edit_style_flags" names.
    static uint32_t read_edit_style(const HVNodePtr& properties, uint32_t defaultStyle);

    // Creates the window under hwnd() and gives it the font. Throws HRX.
    void create_edit_window(uint32_t style, uint32_t extendedStyle);
    HFONT font() const { return m_font.get(); }

    // True for the window of the open context menu, which has the focus while it is shown.
    bool is_own_popup(HWND window) const;

private:
    bool has_selection() const;
    void send_command(UINT command);
    void load_menu();
    void OnContextMenu(POINT screenPoint);
    void disable_unavailable_commands(ZriControlBase& menu);

    const WindowClass m_editClass;
    GdiObjectPtr m_font;
    bool m_menuLoaded = false;
};

} // namespace ZRILibrary
