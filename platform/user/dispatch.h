#pragma once
// Calls window procedures, and catches every exception that they throw.

#include "platform/user/windowobject.h"

namespace User {

// Keeps the window object alive until its procedure returns, even if the window is destroyed meanwhile. After
// WM_NCDESTROY, returns 0 without calling the procedure.
LRESULT CallWindow(const WindowPtr& window, UINT message, WPARAM wParam, LPARAM lParam);
// Returns false if there is no such window.
bool CallWindow(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

// Passes an undeliverable message to its hook, which releases the payload.
void ReleaseUndelivered(const MSG& message);

// Only inside a catch block.
void ReportProcedureException(const wchar_t* where, UINT message);

} // namespace User
