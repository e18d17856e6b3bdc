#include "platform/windowimpl.h"

#include "platform/gdi.h"
#include "platform/user/dispatch.h"
#include "platform/user/windowtable.h"

CWindowImpl::~CWindowImpl()
{
    if (!m_window)
        return;
    SetWindowLongPtrW(m_window, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(m_baseProcedure));
    SetWindowLongPtrW(m_window, GWLP_USERDATA, 0);
    DestroyWindow(m_window);
}

HWND CWindowImpl::Create(const WindowClass& windowClass, HWND parent, DWORD style, DWORD extendedStyle,
                         const wchar_t* title)
{
    if (m_window) {
        FailWith(ERROR_ALREADY_EXISTS);
        return nullptr;
    }
    m_baseProcedure = Register(windowClass);
    if (!m_baseProcedure)
        return nullptr;
    return CreateWindowExW(extendedStyle, windowClass.name, title, windowClass.traits.Apply(style), CW_USEDEFAULT,
                           CW_USEDEFAULT, CW_USEDEFAULT, CW_USEDEFAULT, parent, nullptr, nullptr, this);
}

LRESULT CWindowImpl::CallBaseClass(UINT message, WPARAM wParam, LPARAM lParam)
{
    return CallWindowProcW(m_baseProcedure, m_window, message, wParam, lParam);
}

void CWindowImpl::OnFinalMessage(HWND)
{
}

// Returns the base procedure for unhandled messages. Returns null and sets the last error if the class is unusable.
WNDPROC CWindowImpl::Register(const WindowClass& windowClass)
{
    WNDCLASSEXW description;
    if (!windowClass.base) {
        description.style = CS_VREDRAW | CS_HREDRAW | CS_DBLCLKS;
        description.lpfnWndProc = DefWindowProcW;
        description.hCursor = LoadCursorW(nullptr, IDC_ARROW);
        description.hbrBackground = SystemColorBrush(COLOR_WINDOW);
    } else if (!GetClassInfoExW(nullptr, windowClass.base, &description)) {
        return nullptr;
    }
    const WNDPROC baseProcedure = description.lpfnWndProc;
    description.lpfnWndProc = WindowProcedure;
    description.lpszClassName = windowClass.name;
    WNDCLASSEXW present;
    const bool usable = RegisterClassExW(&description) || (GetClassInfoExW(nullptr, windowClass.name, &present) &&
                                                           present.lpfnWndProc == WindowProcedure);
    return usable ? baseProcedure : nullptr;
}

CWindowImpl* CWindowImpl::FromWindow(HWND window)
{
    return reinterpret_cast<CWindowImpl*>(GetWindowLongPtrW(window, GWLP_USERDATA));
}

// Checks the class's procedure, not the window's, because the window may be subclassed.
CWindowImpl* CWindowImpl::FindObject(HWND window)
{
    const User::WindowPtr found = User::FindWindowObject(window);
    return found && found->windowClass->procedure == WindowProcedure ? FromWindow(window) : nullptr;
}

LRESULT CWindowImpl::WindowProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message == WM_NCCREATE) {
        auto* const object = static_cast<CWindowImpl*>(reinterpret_cast<CREATESTRUCTW*>(lParam)->lpCreateParams);
        SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(object));
        if (object)
            object->m_window = window;
    }
    CWindowImpl* const object = FromWindow(window);
    if (!object) // created without an object
        return message == WM_NCCREATE ? FALSE : DefWindowProcW(window, message, wParam, lParam);
    const std::shared_ptr<void> held = object->HoldObject();
    if (message != WM_NCDESTROY)
        return object->HandleMessage(window, message, wParam, lParam);
    object->HandleLastMessage(window, wParam, lParam);
    return 0;
}

// The handler may destroy the object, the window, or both.
LRESULT CWindowImpl::HandleMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
{
    const WNDPROC baseProcedure = m_baseProcedure;
    LRESULT result = 0;
    if (ProcessWindowMessage(window, message, wParam, lParam, result))
        return result;
    return IsWindow(window) ? CallWindowProcW(baseProcedure, window, message, wParam, lParam) : 0;
}

// Detaches the object from its window even if the handler throws.
void CWindowImpl::HandleLastMessage(HWND window, WPARAM wParam, LPARAM lParam)
{
    try {
        HandleMessage(window, WM_NCDESTROY, wParam, lParam);
    } catch (...) {
        User::ReportProcedureException(L"window procedure", WM_NCDESTROY);
    }
    if (FromWindow(window) != this) // the handler destroyed the object
        return;
    SetWindowLongPtrW(window, GWLP_USERDATA, 0);
    m_window = nullptr;
    OnFinalMessage(window);
}
