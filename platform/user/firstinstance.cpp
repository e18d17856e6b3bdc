#include "platform/user/firstinstance.h"

#include "platform/clock.h"
#include "platform/namedmutex.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"
#include "platform/user/dispatch.h"
#include "platform/user/windowtable.h"

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdio>
#include <set>
#include <thread>

namespace User {

namespace {

enum Request : char { IsThere = 't', IsVisible = 'v', IsMinimized = 'm', Restore = 'r', Raise = 'f' };
enum Reply : char { No = '0', Yes = '1' };

HWND const foreignWindow = reinterpret_cast<HWND>(uintptr_t(0xFFFE)); // lower than all real handles

class Socket {
public:
    Socket() : m_file(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0)) {}
    explicit Socket(int file) : m_file(file) {}
    ~Socket()
    {
        if (m_file >= 0)
            close(m_file);
    }
    Socket(const Socket&) = delete;
    Socket& operator=(const Socket&) = delete;

    int File() const { return m_file; }

    bool Connect(const sockaddr_un& address) const
    {
        return connect(m_file, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    }

    // Sets time-outs, so that neither side blocks on a peer that hangs.
    void LimitWaiting() const
    {
        const timeval limit = {2, 0};
        setsockopt(m_file, SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
        setsockopt(m_file, SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
    }

private:
    const int m_file;
};

// FALSE when the path is too long for a socket.
bool AddressOf(std::wstring_view className, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    const int length = snprintf(address.sun_path, sizeof address.sun_path, "%s/%s.window", GetRuntimeFolder().c_str(),
                                Utf8FromWide(className).c_str());
    return length > 0 && size_t(length) < sizeof address.sun_path;
}

bool Ask(std::wstring_view className, char request)
{
    sockaddr_un address;
    const Socket socket;
    socket.LimitWaiting(); // also for a place in the queue of an instance that hangs
    if (!AddressOf(className, address) || !socket.Connect(address))
        return false;
    char reply = No;
    return send(socket.File(), &request, 1, MSG_NOSIGNAL) == 1 && recv(socket.File(), &reply, 1, 0) == 1 &&
           reply == Yes;
}

std::wstring& ForeignClass()
{
    static NeverDestroyed<std::wstring> name;
    return *name;
}

char HandleRequest(char request, HWND window)
{
    switch (request) {
    case IsThere:
        return IsWindow(window) ? Yes : No;
    case IsVisible:
        return IsWindowVisible(window) ? Yes : No;
    case IsMinimized:
        return IsIconic(window) ? Yes : No;
    case Restore:
        return PostMessageW(window, WM_SYSCOMMAND, SC_RESTORE, 0) ? Yes : No;
    case Raise:
        return PostMessageW(window, WM_SYSCOMMAND, SC_HOTKEY, 0) ? Yes : No;
    default:
        return No;
    }
}

void Serve(int listener, const std::wstring& className)
{
    for (;;) {
        const Socket client(accept4(listener, nullptr, nullptr, SOCK_CLOEXEC));
        if (client.File() < 0) {
            Sleep(10); // out of file descriptors; retry shortly
            continue;
        }
        client.LimitWaiting();
        char request;
        if (recv(client.File(), &request, 1, 0) != 1)
            continue;
        const char reply = HandleRequest(request, FindLocalWindow(className, nullptr));
        send(client.File(), &reply, 1, MSG_NOSIGNAL);
    }
}

} // namespace

void ServeOtherInstances(const std::wstring& className)
{
    static NeverDestroyed<std::set<std::wstring>> served;
    sockaddr_un address;
    if (served->contains(className) || !AddressOf(className, address) || Ask(className, IsThere))
        return;
    unlink(address.sun_path); // left over from an earlier run
    const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 || listen(listener, 4) != 0) {
        close(listener);
        return;
    }
    served->insert(className);
    // Accepts connections until the process exits. The thread holds nothing that needs releasing.
    std::thread([listener, className] {
        try {
            Serve(listener, className);
        } catch (...) {
            ReportProcedureException(L"first instance", 0);
        }
    }).detach();
}

HWND FindForeignWindow(const wchar_t* className)
{
    if (!Ask(className, IsThere)) {
        FailWith(ERROR_NOT_FOUND);
        return nullptr;
    }
    ForeignClass() = className;
    return foreignWindow;
}

bool IsForeignWindow(HWND window)
{
    return window == foreignWindow;
}

bool IsForeignWindowVisible()
{
    return Ask(ForeignClass(), IsVisible);
}

bool IsForeignWindowMinimized()
{
    return Ask(ForeignClass(), IsMinimized);
}

bool RestoreForeignWindow()
{
    return Ask(ForeignClass(), Restore);
}

bool RaiseForeignWindow()
{
    return Ask(ForeignClass(), Raise);
}

} // namespace User
