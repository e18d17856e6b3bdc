#pragma once
// Starts and stops everything that a program with windows needs, in the right order.
//
//     ZRILibrary::ApplicationHost host;
//     ... create and show the main window ...
//     return host.Run();
//
// The calling thread becomes the UI thread. Release all windows and controls before the host. Constructors throw HRX.

#include "platform/messageloop.h"

namespace ZRILibrary {

// The process-wide services of the platform: COM, the application module, the rich edit class and buffered painting.
class ProcessUiInit {
public:
    ProcessUiInit();
    ~ProcessUiInit();
    ProcessUiInit(const ProcessUiInit&) = delete;
    ProcessUiInit& operator=(const ProcessUiInit&) = delete;
};

// Runs the components library. Its configuration is the file "<program>.hvconf" beside the program, else the resource
// of that name, else the resource "ZRI.HVINC". A configuration without the signal components is refused, because no
// window would react.
class GlobalScopeGuard {
public:
    GlobalScopeGuard();
    ~GlobalScopeGuard();
    GlobalScopeGuard(const GlobalScopeGuard&) = delete;
    GlobalScopeGuard& operator=(const GlobalScopeGuard&) = delete;
};

class ApplicationHost {
public:
    ApplicationHost();
    ~ApplicationHost();
    ApplicationHost(const ApplicationHost&) = delete;
    ApplicationHost& operator=(const ApplicationHost&) = delete;

    // Runs the message loop and returns the code of WM_QUIT.
    int Run() { return m_loop.Run(); }
    CMessageLoop& message_loop() { return m_loop; }

private:
    ProcessUiInit m_processInit;
    GlobalScopeGuard m_scope;
    CMessageLoop m_loop;
};

} // namespace ZRILibrary
