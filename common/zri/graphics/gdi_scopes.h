#pragma once
// Owners of drawing objects, and scopes that change the state of a device context and put it back.
//
//     const GdiObjectPtr brush(CreateSolidBrush(color));
//     const SelectedObject selected(dc, brush.get());
//     const ClipScope clip(dc, rect);

#include "platform/gdi.h"

#include <memory>

namespace ZRILibrary {

template <auto Release>
struct HandleReleaser {
    template <typename Handle>
    void operator()(Handle handle) const
    {
        Release(handle);
    }
};

// Owns a handle and passes it to `Release` at the end.
template <typename Handle, auto Release>
using ScopedHandle = std::unique_ptr<std::remove_pointer_t<Handle>, HandleReleaser<Release>>;

using GdiObjectPtr = ScopedHandle<HGDIOBJ, DeleteObject>; // a pen, brush, font, bitmap or region
using MemoryDcPtr = ScopedHandle<HDC, DeleteDC>;

// The device context of a window's client area. Without a window it serves for measuring.
class ClientDc {
public:
    explicit ClientDc(HWND window) : m_window(window), m_dc(GetDC(window)) {}
    ~ClientDc();
    ClientDc(const ClientDc&) = delete;
    ClientDc& operator=(const ClientDc&) = delete;

    HDC get() const { return m_dc; } // null when the window is gone

private:
    HWND m_window;
    HDC m_dc;
};

// Keeps an object selected. A null object leaves the selection as it is.
class SelectedObject {
public:
    SelectedObject(HDC dc, HGDIOBJ object) : m_dc(dc), m_previous(object ? SelectObject(dc, object) : nullptr) {}
    ~SelectedObject();
    SelectedObject(const SelectedObject&) = delete;
    SelectedObject& operator=(const SelectedObject&) = delete;

private:
    HDC m_dc;
    HGDIOBJ m_previous;
};

// Restores origin, clip region, colours and selected objects. A default or moved-from one restores nothing.
class [[nodiscard]] SavedDcState {
public:
    SavedDcState() = default;
    explicit SavedDcState(HDC dc) : m_dc(dc), m_index(SaveDC(dc)) {}
    SavedDcState(SavedDcState&& other) noexcept;
    ~SavedDcState();

private:
    HDC m_dc = nullptr;
    int m_index = 0;
};

// Combines the clip region with the ellipse in the rectangle; `mode` is RGN_AND or one of its relatives.
void select_ellipse_clip(HDC dc, const RECT& rect, int mode);

// Narrows the clip region to a rectangle, or to the ellipse in it.
class ClipScope {
public:
    ClipScope(HDC dc, const RECT& rect, bool ellipse = false);

private:
    SavedDcState m_saved;
};

} // namespace ZRILibrary
