#pragma once
#include "platform/user/windowobject.h"

namespace User {

// Null with a last error when there is no such class.
WindowClassPtr FindWindowClass(const wchar_t* name);

} // namespace User
