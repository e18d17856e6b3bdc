#pragma once
// The boundary between this layer and the procedures of its users. Whatever they throw ends here.

#include "platform/user/windowobject.h"

namespace User {

// The window stays alive in memory until its procedure returns, also when it is destroyed meanwhile. One that has had
// its last message hears nothing any more: 0.
LRESULT CallWindow(const WindowPtr& window, UINT message, WPARAM wParam, LPARAM lParam);
// FALSE: there is no such window.
bool CallWindow(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result);

// Hands what a lost message owns to its undelivered hook.
void ReleaseUndelivered(const MSG& message);

// Only inside a catch block.
void ReportProcedureException(const wchar_t* where, UINT message);

} // namespace User
