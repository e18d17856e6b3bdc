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
// If ProcessWindowMessage returns FALSE, the message is passed to the base window class: the default procedure, or a
// built-in control such as "EDIT". The layer stores the object's address in GWLP_USERDATA.
//
// An object is used and destroyed on the thread that created its window.

#include "platform/messagemap.h"
#include "platform/window.h"

#include <memory>

// Adjusts the style with which a window of this class is created.
struct StyleTraits {
    DWORD always = 0; // added to every style
    DWORD ifNone = 0; // used when the caller passes no style

    constexpr DWORD Apply(DWORD style) const { return (style ? style : ifNone) | always; }
};
inline constexpr StyleTraits ChildStyle{.always = WS_CHILD | WS_CLIPSIBLINGS | WS_CLIPCHILDREN};
inline constexpr StyleTraits EditStyle{.always = ChildStyle.always | WS_TABSTOP};
inline constexpr StyleTraits PopupStyle{.always = WS_POPUP | WS_CLIPSIBLINGS | WS_CLIPCHILDREN};
inline constexpr StyleTraits FrameStyle{.ifNone = WS_BORDER};
inline constexpr StyleTraits ControlStyle{.ifNone = ChildStyle.always | WS_VISIBLE};

// Registered when its first window is created. Descriptions with the same name share one class.
struct WindowClass {
    const wchar_t* name;
    StyleTraits traits;
    const wchar_t* base = nullptr; // the built-in control to superclass
};

class CWindowImpl {
public:
    CWindowImpl() = default;
    CWindowImpl(const CWindowImpl&) = delete;
    CWindowImpl& operator=(const CWindowImpl&) = delete;
    // Destroys the window if it still exists, without passing its final messages to the object. A class that needs them
    // calls DestroyWindow in its own destructor.
    virtual ~CWindowImpl();

    // Creates the window at the default position (a child: empty, at (0, 0)). Returns null and sets the last error on
    // failure, or if the object already has a window.
    HWND Create(const WindowClass& windowClass, HWND parent, DWORD style = 0, DWORD extendedStyle = 0,
                const wchar_t* title = L"");
    HWND GetWindowHandle() const { return m_window; } // null before the first message and after the last

    // Returns TRUE if the message was handled, and stores its result in `result`. `map` is 0 for the window's own
    // messages.
    virtual BOOL ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                      DWORD map = 0) = 0;

protected:
    static CWindowImpl* FindObject(HWND window); // null if the window is not a CWindowImpl
    // Passes a message to the base window class, for handlers that run after it or need its result.
    LRESULT CallBaseClass(UINT message, WPARAM wParam, LPARAM lParam);
    // Called once for each window, after WM_NCDESTROY.
    virtual void OnFinalMessage(HWND window);
    // Keeps the object alive while it handles a message. An object whose last owner may release it during a handler
    // overrides this to return a pointer to itself.
    virtual std::shared_ptr<void> HoldObject() { return nullptr; }

private:
    static LRESULT WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static WNDPROC Register(const WindowClass& windowClass);
    static CWindowImpl* FromWindow(HWND window);
    LRESULT HandleMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void HandleLastMessage(HWND window, WPARAM wParam, LPARAM lParam);

    HWND m_window = nullptr;
    WNDPROC m_baseProcedure = nullptr;
};
