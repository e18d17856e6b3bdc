#include "tests/zri/support/scene.h"

#include "common/zri/items/item_list.h"
#include "platform/clock.h"
#include "platform/text.h"
#include "platform/user/input.h"

#include <QApplication>
#include <QKeySequence>
#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>
#include <QWidget>

#include <stdexcept>

using namespace ZRILibrary;

namespace {

constexpr uint64_t PatienceMilliseconds = 20000;
constexpr SIZE DefaultSize{400, 300};

Qt::MouseButton ToQt(Scene::Button button)
{
    constexpr Qt::MouseButton buttons[] = {Qt::LeftButton, Qt::RightButton, Qt::MiddleButton};
    return buttons[size_t(button)];
}

QRect WindowPlace(HWND window)
{
    RECT place{};
    GetWindowRect(window, &place);
    return {place.left, place.top, place.right - place.left, place.bottom - place.top};
}

// The root window's widget first, then those of its popups.
QWidgetList VisibleWidgets(HWND root)
{
    QWidgetList widgets = QApplication::topLevelWidgets();
    widgets.removeIf([](const QWidget* widget) { return !widget->isVisible(); });
    std::ranges::stable_partition(widgets,
                                  [&](const QWidget* widget) { return widget->geometry() == WindowPlace(root); });
    return widgets;
}

QImage Grab(HWND root)
{
    const QWidgetList widgets = VisibleWidgets(root);
    if (widgets.empty())
        throw std::runtime_error("no window is shown");
    QImage image = widgets[0]->grab().toImage();
    QPainter painter(&image);
    for (QWidget* const popup : widgets.mid(1))
        painter.drawPixmap(popup->pos() - widgets[0]->pos(), popup->grab());
    return image;
}

// Moving the cursor makes the toolkit send pointer events of its own. Off screen they go to the oldest window at that
// point, not to the topmost, which would take the hover from a popup. So they are dropped.
void PlaceCursor(QPoint global)
{
    struct PointerEventSink : QObject {
        bool eventFilter(QObject*, QEvent* event) override
        {
            return event->type() == QEvent::MouseMove || event->type() == QEvent::Enter ||
                   event->type() == QEvent::Leave;
        }
    } sink;
    qApp->installEventFilter(&sink);
    QCursor::setPos(global);
    QCoreApplication::processEvents();
}

// Where `wanted` is seen on the screen. `origin` is the screen point of the list's (0, 0).
std::optional<RECT> FindPlace(const ZRItemList& list, const ItemPtr& wanted, POINT origin);

std::optional<RECT> FindPlace(ZriControlBase& control, const ItemPtr& wanted, POINT origin)
{
    if (control.is_window()) {
        origin = {};
        ClientToScreen(control.get_hwnd(), &origin);
    }
    const POINT offset = control.get_scroll_offset();
    return FindPlace(*control.get_items(), wanted, {origin.x - offset.x, origin.y - offset.y});
}

std::optional<RECT> FindPlace(const ZRItemList& list, const ItemPtr& wanted, POINT origin)
{
    for (size_t index = 0; index < list.size(); ++index) {
        const ItemPtr item = list.at(index);
        std::optional<RECT> place;
        if (item == wanted) {
            place = item->rect();
            OffsetRect(&*place, origin.x, origin.y);
        } else if (item->window_control) {
            place = FindPlace(*item->window_control, wanted, origin);
        } else if (item->children) {
            place = FindPlace(*item->children, wanted, origin);
        }
        if (place)
            return place;
    }
    return std::nullopt;
}

// The open popups and dialogs, innermost first, then the root.
std::vector<ZriControlBase*> OpenWindows(ZriControlBase& root)
{
    std::vector<ZriControlBase*> windows{&root};
    for (ItemPtr popup; (popup = windows.front()->get_popup_item()) && popup->window_control;)
        windows.insert(windows.begin(), popup->window_control.get());
    return windows;
}

} // namespace

COLORREF Screenshot::At(LONG x, LONG y) const
{
    if (x < 0 || y < 0 || x >= m_width || y >= m_height)
        return COLORREF(-1);
    const QRgb pixel = m_pixels[size_t(y * m_width + x)];
    return RGB(qRed(pixel), qGreen(pixel), qBlue(pixel));
}

size_t Screenshot::Count(COLORREF color, const RECT& area) const
{
    size_t count = 0;
    for (LONG y = area.top; y < area.bottom; ++y)
        for (LONG x = area.left; x < area.right; ++x)
            count += At(x, y) == color;
    return count;
}

class Scene::Input {
public:
    void Mouse(HWND root, QEvent::Type type, POINT point, Qt::MouseButton button)
    {
        if (type != QEvent::MouseMove)
            m_buttons.setFlag(button, type == QEvent::MouseButtonPress);
        const QPoint global = WindowPlace(root).topLeft() + QPoint(point.x, point.y);
        PlaceCursor(global);
        if (QWidget* const widget = WidgetAt(root, global)) {
            QMouseEvent event(type, widget->mapFromGlobal(global), global, button, m_buttons, modifiers);
            QCoreApplication::sendEvent(widget, &event);
        }
    }

    void Wheel(HWND root, POINT point, int notchesDown)
    {
        const QPoint global = WindowPlace(root).topLeft() + QPoint(point.x, point.y);
        if (QWidget* const widget = WidgetAt(root, global)) {
            QWheelEvent event(widget->mapFromGlobal(global), global, {}, {0, -120 * notchesDown}, m_buttons, modifiers,
                              Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(widget, &event);
        }
    }

    static void Key(HWND root, int key, Qt::KeyboardModifiers held, const QString& text)
    {
        const QWidgetList widgets = VisibleWidgets(root);
        for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, held, text);
            if (!widgets.empty())
                QCoreApplication::sendEvent(widgets[0], &event);
        }
    }

    // A timer fires only when no other message waits, and needs no window.
    static void RunNextAction(HWND, UINT, UINT_PTR timer, DWORD)
    {
        KillTimer(nullptr, timer);
        if (actions.empty())
            return;
        const std::function<void()> action = std::move(actions.front());
        actions.pop_front();
        action();
    }

    static inline std::deque<std::function<void()>> actions;
    Qt::KeyboardModifiers modifiers;

private:
    static QWidget* WidgetAt(HWND root, QPoint global)
    {
        const QWidgetList widgets = VisibleWidgets(root);
        const auto hit = std::find_if(widgets.rbegin(), widgets.rend(),
                                      [&](const QWidget* widget) { return widget->geometry().contains(global); });
        return hit != widgets.rend() ? *hit : widgets.value(0);
    }

    Qt::MouseButtons m_buttons;
};

Scene::Scene() : m_input(std::make_unique<Input>())
{
}

Scene::~Scene()
{
    Input::actions.clear();
    Close();
}

void Scene::Load(std::string_view shortLayout, RootPtr root)
{
    LoadDocument(ExpandShortLayout(shortLayout), std::move(root));
}

void Scene::LoadDocument(std::string_view document, RootPtr root)
{
    Close();
    if (!root)
        root = std::make_shared<ZriRootWindowBaseImpl>();
    if (!root->load_layout(m_files.emplace_back(document).Path()))
        throw std::runtime_error("the window could not be created");
    Show(std::move(root));
}

void Scene::Show(RootPtr root)
{
    m_root = std::move(root);
    m_root->show_centered();
    if (const QRect place = WindowPlace(m_root->get_hwnd()); place.width() <= 1)
        MoveWindow(m_root->get_hwnd(), 100, 100, DefaultSize.cx, DefaultSize.cy, TRUE);
    RunPending();
}

void Scene::Close()
{
    if (const RootPtr root = std::exchange(m_root, nullptr))
        root->on_free();
    RunPending();
    m_files.clear();
}

ItemPtr Scene::Item(const std::wstring& path) const
{
    for (const ZriControlBase* const window : OpenWindows(*m_root))
        if (ItemPtr item = window->find_item_by_path(path, false))
            return item;
    throw std::runtime_error("no item " + Utf8FromWide(path));
}

RECT Scene::Place(const std::wstring& path) const
{
    const ItemPtr item = Item(path);
    const QPoint corner = WindowPlace(m_root->get_hwnd()).topLeft();
    for (ZriControlBase* const window : OpenWindows(*m_root)) {
        if (std::optional<RECT> place = FindPlace(*window, item, {})) {
            OffsetRect(&*place, -corner.x(), -corner.y());
            return *place;
        }
    }
    throw std::runtime_error("no place for item " + Utf8FromWide(path));
}

POINT Scene::Middle(const std::wstring& path) const
{
    const RECT place = Place(path);
    return {(place.left + place.right) / 2, (place.top + place.bottom) / 2};
}

POINT Scene::FromClient(HWND window, POINT point) const
{
    ClientToScreen(window, &point);
    const QPoint corner = WindowPlace(m_root->get_hwnd()).topLeft();
    return {point.x - corner.x(), point.y - corner.y()};
}

void Scene::MoveTo(POINT point)
{
    m_input->Mouse(m_root->get_hwnd(), QEvent::MouseMove, point, Qt::NoButton);
    RunPending();
}

void Scene::MouseDown(POINT point, Button button)
{
    m_input->Mouse(m_root->get_hwnd(), QEvent::MouseButtonPress, point, ToQt(button));
    RunPending();
}

void Scene::MouseUp(POINT point, Button button)
{
    m_input->Mouse(m_root->get_hwnd(), QEvent::MouseButtonRelease, point, ToQt(button));
    RunPending();
}

void Scene::Click(POINT point, Button button)
{
    MoveTo(point);
    User::CurrentInput()->lastClick = {};
    // Both before the messages run: on a slow machine a button that repeats while it is held would act twice.
    m_input->Mouse(m_root->get_hwnd(), QEvent::MouseButtonPress, point, ToQt(button));
    MouseUp(point, button);
}

void Scene::DoubleClick(POINT point)
{
    Click(point);
    User::CurrentInput()->lastClick.time = GetTickCount(); // however long the first click took
    MouseDown(point);
    MouseUp(point);
}

void Scene::Drag(POINT from, POINT to)
{
    constexpr LONG steps = 8;
    MoveTo(from);
    User::CurrentInput()->lastClick = {};
    MouseDown(from);
    for (LONG step = 1; step <= steps; ++step)
        MoveTo({from.x + (to.x - from.x) * step / steps, from.y + (to.y - from.y) * step / steps});
    MouseUp(to);
}

void Scene::TurnWheel(POINT point, int notchesDown)
{
    MoveTo(point);
    m_input->Wheel(m_root->get_hwnd(), point, notchesDown);
    RunPending();
}

void Scene::Hold(bool control, bool shift)
{
    m_input->modifiers.setFlag(Qt::ControlModifier, control).setFlag(Qt::ShiftModifier, shift);
}

void Scene::Type(std::wstring_view text)
{
    for (const wchar_t character : text) {
        const int key = iswalnum(character) || character == L' ' ? int(towupper(character)) : int(Qt::Key_unknown);
        Input::Key(m_root->get_hwnd(), key, Qt::NoModifier, QString::fromWCharArray(&character, 1));
        RunPending();
    }
}

void Scene::Press(const std::string& keys)
{
    const QKeyCombination key = QKeySequence(QString::fromStdString(keys))[0];
    if (key.key() == Qt::Key_unknown)
        throw std::runtime_error("no key " + keys);
    Input::Key(m_root->get_hwnd(), key.key(), key.keyboardModifiers(), key.key() == Qt::Key_Space ? " " : "");
    RunPending();
}

void Scene::RunPending()
{
    // Limited, because a running animation asks for the next frame after each one.
    constexpr int mostMessages = 5000;
    MSG message;
    for (int count = 0; count < mostMessages && PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE); ++count)
        if (!m_host.message_loop().RunOnce(message))
            return;
}

bool Scene::RunUntil(const std::function<bool()>& condition)
{
    const uint64_t end = GetTickCount64() + PatienceMilliseconds;
    for (RunPending(); !condition(); RunPending()) {
        if (GetTickCount64() > end)
            return false;
        Sleep(1);
    }
    return true;
}

void Scene::Later(std::function<void()> action)
{
    constexpr UINT delay = 50;
    Input::actions.push_back(std::move(action));
    SetTimer(nullptr, 0, delay, &Input::RunNextAction);
}

Screenshot Scene::See()
{
    RunPending();
    return TakeScreenshot();
}

Screenshot Scene::TakeScreenshot()
{
    const QSize size = WindowPlace(m_root->get_hwnd()).size();
    const QImage image = Grab(m_root->get_hwnd()).scaled(size).convertToFormat(QImage::Format_RGB32);
    const auto* const pixels = reinterpret_cast<const uint32_t*>(image.constBits());
    Screenshot screenshot;
    screenshot.m_width = image.width();
    screenshot.m_height = image.height();
    screenshot.m_pixels.assign(pixels, pixels + image.width() * image.height());
    return screenshot;
}

bool Scene::HasStalePixels()
{
    const Screenshot before = See();
    RedrawWindow(m_root->get_hwnd(), nullptr, nullptr, RDW_INVALIDATE | RDW_FRAME | RDW_ALLCHILDREN | RDW_UPDATENOW);
    return TakeScreenshot() != before; // runs no timer, which might let a caret blink
}

void Scene::SaveScreenshot(const std::string& path)
{
    RunPending();
    if (!Grab(m_root->get_hwnd()).save(QString::fromStdString(path)))
        throw std::runtime_error("cannot write " + path);
}
