#pragma once
// Window objects: a class derived from CWindowImpl is a window. Every message of the window reaches the object, from
// WM_NCCREATE to WM_NCDESTROY.
//
//   class Panel : public CWindowImpl, public MessageHandling {
//   public:
//       static constexpr WindowClass Class{L"Panel", ChildStyle};
//
//       BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
//                                 DWORD map) override
//       {
//           MessageMap handlers(*this, message, result);
//           handlers.On(WM_SIZE, [&] { ArrangeItems(); });
//           return handlers.Handled() ||
//                  PaintBuffered(window, message, wParam, result, [&](HDC context, const RECT& area) { ... });
//       }
//   };
//   panel.Create(Panel::Class, parent, WS_VISIBLE);
//
// What ProcessWindowMessage answers FALSE to goes on to the class that the window is built on: the default procedure,
// or a system control ("EDIT" and its like). The layer keeps the object's address in GWLP_USERDATA.
//
// An object is used and destroyed on the thread that created its window.

#include "platform/messagemap.h"
#include "platform/window.h"

#include <memory>

// What a kind of window makes of the style it is created with.
struct StyleTraits {
    DWORD always = 0; // added to every style
    DWORD ifNone = 0; // taken when no style is asked for

    constexpr DWORD Apply(DWORD style) const { return (style ? style : ifNone) | always; }
};
inline constexpr StyleTraits ChildStyle{.always = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN};
inline constexpr StyleTraits EditStyle{.always = ChildStyle.always | WS_TABSTOP};
inline constexpr StyleTraits PopupStyle{.always = WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN};
inline constexpr StyleTraits FrameStyle{.ifNone = WS_BORDER};
inline constexpr StyleTraits ControlStyle{.ifNone = ChildStyle.always | WS_VISIBLE};

// Registered with the first window made of it. Several of the same name are one class.
struct WindowClass {
    const wchar_t* name;
    StyleTraits traits;
    const wchar_t* base = nullptr; // the system control that the window is built on
};

class CWindowImpl {
public:
    CWindowImpl() = default;
    CWindowImpl(const CWindowImpl&) = delete;
    CWindowImpl& operator=(const CWindowImpl&) = delete;
    // Destroys a window that is still there. The object hears nothing of that any more: a class that wants its last
    // messages calls DestroyWindow in its own destructor.
    virtual ~CWindowImpl();

    // At the default place: children start at (0, 0) without a size. Null with a last error, also when the object has
    // a window already.
    HWND Create(const WindowClass& windowClass, HWND parent, DWORD style = 0, DWORD extendedStyle = 0,
                const wchar_t* title = L"");
    HWND GetWindowHandle() const { return m_window; } // null before the first message and after the last

    // TRUE: the message is handled, and `result` is the answer. `map` is 0 for the messages of the window.
    virtual BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                      DWORD map = 0) = 0;

protected:
    static CWindowImpl* FindObject(HWND window); // null for a window that is not made by this class
    // Hands a message to the class that the window is built on, to act after it or on its answer.
    LRESULT CallBaseClass(UINT message, WPARAM wParam, LPARAM lParam);
    // The window is gone. Called once for each window, after WM_NCDESTROY.
    virtual void OnFinalMessage(HWND window);
    // Keeps the object alive while it handles a message. An object that others may let go meanwhile answers a pointer
    // to itself.
    virtual std::shared_ptr<void> HoldObject() { return nullptr; }

private:
    static LRESULT WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static WNDPROC Register(const WindowClass& windowClass);
    static CWindowImpl* FromWindow(HWND window);
    LRESULT Answer(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void HandleLastMessage(HWND window, WPARAM wParam, LPARAM lParam);

    HWND m_window = nullptr;
    WNDPROC m_baseProcedure = nullptr;
};
