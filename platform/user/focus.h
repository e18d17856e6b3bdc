#pragma once
// Keyboard focus and window activation.

#include "platform/user/windowobject.h"

namespace User {

// Activates a top-level window or popup and notifies the window system.
void ActivateByProgram(Window& root);
// The same after a click or when the window is raised, unless the window refuses activation.
void ActivateIfWanted(Window& root);
// Activation by the window system. Null means that another program became active.
void ActivateBySystem(Window* root);

// Default handling of activation: restores the focus to the descendant that last had it. Then applies the calls of
// SetFocus that were made while another program was active.
void FocusActivated(Window& window);

// Releases the capture and the focus of a window and its descendants when it is hidden, disabled or destroyed.
void ReleaseInput(Window& window);

} // namespace User
