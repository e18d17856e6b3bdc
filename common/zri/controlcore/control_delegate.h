#pragma once
// The timer service of a window. The window shares it with the windowless controls that it hosts, so that their timer
// identifiers never collide. WM_TIMER reaches those controls through their message maps.

#include "platform/windowtypes.h"

#include <memory>

namespace ZRILibrary {

class IZriDelegate {
public:
    virtual ~IZriDelegate() = default;

    virtual UINT_PTR start_timer(UINT milliseconds) = 0;                // returns the identifier, 0 on failure
    virtual UINT_PTR restart_timer(UINT_PTR id, UINT milliseconds) = 0; // the identifier 0 starts a new timer
    virtual bool kill_timer(UINT_PTR id) = 0;
    virtual UINT_PTR take_timer_id() = 0; // reserves an identifier without starting a timer
    virtual UINT_PTR first_timer_id() const = 0;
    virtual HWND window() const = 0;
};

using DelegatePtr = std::shared_ptr<IZriDelegate>;

} // namespace ZRILibrary
