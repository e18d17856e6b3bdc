#pragma once
// Which window has the keyboard, and which has the mouse.

#include "platform/user/windowobject.h"

namespace User {

// A press on another top-level window or popup makes it the active one, unless it never wants to be.
void ActivateByMouse(Window& root);
// By the program: the screen is told too.
void ActivateByProgram(Window& root);
// By the system, which also says when another program takes the keyboard (null).
void ActivateBySystem(Window* root);

// What a window does by default when it becomes active: the focus goes back to where it was inside.
void FocusActivated(Window& window);

// The window is being hidden, disabled or destroyed: it gives back the mouse and the keyboard, with everything inside.
void ReleaseInput(Window& window);

} // namespace User
