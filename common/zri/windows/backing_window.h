#pragma once
// What a root window shows behind a modal dialog: a child window over its client area, with a whitened picture of the
// root window and a soft shadow around the dialog. It also keeps the mouse from everything below it.
//
//     if (!m_backing)
//         m_backing = ZriBackingWindow::create(window, dialog);
//     if (m_backing && m_backing->update(force))
//         ... repaint ...
//     m_backing.reset(); // when no dialog is left; destroys the window

#include "platform/image.h"
#include "platform/windowimpl.h"

#include <memory>

namespace ZRILibrary {

class ZriBackingWindow final : public CWindowImpl, public std::enable_shared_from_this<ZriBackingWindow> {
public:
    // Null when the window cannot be created. It stays hidden until the first update.
    static std::shared_ptr<ZriBackingWindow> create(HWND root, HWND dialog);

    HWND get_hwnd() const { return GetWindowHandle(); }
    void set_dialog(HWND dialog); // one dialog may follow another without a pause

    // Follows the size of the root window and the place of the dialog; `force` takes a new picture in any case. Returns
    // false when nothing had changed.
    bool update(bool force);

    BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                              DWORD map) override;

private:
    std::shared_ptr<void> HoldObject() override { return weak_from_this().lock(); }
    void capture_root();
    void place_shadow(const RECT& dialogRect);
    void paint(HDC context, const RECT& area);

    HWND m_root = nullptr;
    HWND m_dialog = nullptr;
    RECT m_dialogRect{}; // on the screen, at the last update
    RECT m_shadowRect{};
    CImage m_back;
    CImage m_shadow;
};

} // namespace ZRILibrary
