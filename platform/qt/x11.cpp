#include "platform/qt/x11.h"

#include "platform/neverdestroyed.h"
#include "platform/qt/display.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>

namespace QtLayer {

namespace {

xcb_connection_t* Connection()
{
    const auto* const x11 = qApp ? qApp->nativeInterface<QNativeInterface::QX11Application>() : nullptr;
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t FindAtom(xcb_connection_t* connection, std::string_view name)
{
    const auto cookie = xcb_intern_atom(connection, 0, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&free)> reply(
        xcb_intern_atom_reply(connection, cookie, nullptr), free);
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// Qt forgets a window before it destroys it. But a widget is still found by a window that Qt has replaced, as it does
// when it shows a popup.
bool IsInUse(xcb_window_t window)
{
    const QWidget* const widget = QWidget::find(window);
    const QWindow* const current = widget ? widget->windowHandle() : nullptr;
    return current && current->handle() && current->winId() == window;
}

class WindowWatch final : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        constexpr uint8_t sentByProgram = 0x80;
        const auto& event = *static_cast<const xcb_destroy_notify_event_t*>(message);
        if ((event.response_type & ~sentByProgram) == XCB_DESTROY_NOTIFY && IsInUse(event.window))
            EndProcessWithoutDisplay("another program has destroyed the window");
        return false;
    }
};

} // namespace

std::shared_ptr<void> ConnectToDisplay()
{
    std::shared_ptr<xcb_connection_t> connection(xcb_connect(nullptr, nullptr), xcb_disconnect);
    return xcb_connection_has_error(connection.get()) ? nullptr : connection;
}

void FlushDisplay()
{
    if (xcb_connection_t* const connection = Connection())
        xcb_flush(connection);
}

void BringForward(uint32_t window)
{
    xcb_connection_t* const connection = Connection();
    if (!connection)
        return;
    constexpr uint32_t askedByUser = 2;
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = FindAtom(connection, "_NET_ACTIVE_WINDOW");
    event.data.data32[0] = askedByUser;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data->root;
    xcb_send_event(connection, 0, root, XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT | XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY,
                   reinterpret_cast<const char*>(&event));
    xcb_flush(connection);
}

void WatchWindows()
{
    static NeverDestroyed<WindowWatch> watch;
    if (Connection())
        qApp->installNativeEventFilter(watch.Get());
}

} // namespace QtLayer
