#pragma once
// Which window has the keyboard, and which has the mouse.

#include "platform/user/windowobject.h"

namespace User {

// Makes a top-level window or popup the active one and tells the screen.
void ActivateByProgram(Window& root);
// The same after a press on it, or when it is brought to the top: not for windows that never want to be active.
void ActivateIfWanted(Window& root);
// By the system, which also says when another program takes the keyboard (null).
void ActivateBySystem(Window* root);

// What a window does by default when it becomes active: the focus goes back to where it was inside.
void FocusActivated(Window& window);

// The window is being hidden, disabled or destroyed: it gives back the mouse and the keyboard, with everything inside.
void ReleaseInput(Window& window);

} // namespace User
