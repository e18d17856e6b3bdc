#pragma once
#include "platform/user/windowobject.h"

namespace User {

// Returns null and sets the last error if there is no such class.
WindowClassPtr FindWindowClass(const wchar_t* name);

} // namespace User
