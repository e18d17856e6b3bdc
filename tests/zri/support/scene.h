#pragma once
// A running application with one root window, and a user who works it. Input goes in as events of the toolkit, so it
// takes the same way as real input. Tests use it through layoutfixture.h; benchmarks and fuzzers use it directly.
//
// Points count from the corner of the root window, also for popups outside it. Every action returns when the messages
// it caused have been handled. To act inside a modal loop, queue the action with Later first.

#include "common/zri/items/item_list.h"
#include "common/zri/windows/application_host.h"
#include "common/zri/windows/root_window.h"
#include "common/zri/zritem.h"
#include "tests/zri/support/shortlayout.h"

#include <deque>
#include <functional>

// The root window's pixels, with its child windows and popups.
class Screenshot {
public:
    COLORREF At(LONG x, LONG y) const; // -1 outside the picture
    size_t Count(COLORREF color, const RECT& area) const;
    bool operator==(const Screenshot&) const = default;

private:
    friend class Scene;

    int m_width = 0;
    int m_height = 0;
    std::vector<uint32_t> m_pixels;
};

class Scene {
public:
    enum class Button { Left, Right, Middle };
    using RootPtr = std::shared_ptr<ZRILibrary::ZriRootWindowBaseImpl>;

    Scene();
    virtual ~Scene();

    // Shows a new root window with a document in the notation of shortlayout.h. Without "background_rect" the window
    // is 400 x 300. Throws when the document does not load.
    void Load(std::string_view shortLayout, RootPtr root = nullptr);
    void LoadDocument(std::string_view document, RootPtr root = nullptr); // in the node format
    void Show(RootPtr root);                                              // a window that has its layout already
    void Close();
    ZRILibrary::ZriRootWindowBaseImpl& Root() const { return *m_root; }

    // Paths are looked up in the open popup or dialog first, then in the root window. These throw for a missing item.
    ZRILibrary::ItemPtr Item(const std::wstring& path) const;
    RECT Place(const std::wstring& path) const; // where the item is seen, whatever is scrolled
    POINT Middle(const std::wstring& path) const;
    template <class Control = ZRILibrary::ZriControlBase>
    Control& ControlAt(const std::wstring& path) const
    {
        ZRILibrary::ZriControlBase* const control = Item(path)->window_control.get();
        return control ? dynamic_cast<Control&>(*control) : throw std::bad_cast();
    }
    POINT FromClient(HWND window, POINT point) const;

    void MoveTo(POINT point);
    void MouseDown(POINT point, Button button = Button::Left);
    void MouseUp(POINT point, Button button = Button::Left);
    void Click(POINT point, Button button = Button::Left); // never counts as the second half of a double click
    void Click(const std::wstring& path, Button button = Button::Left) { Click(Middle(path), button); }
    void DoubleClick(POINT point);
    void Drag(POINT from, POINT to);
    void TurnWheel(POINT point, int notchesDown);
    void Hold(bool control, bool shift); // for the mouse actions that follow
    void Type(std::wstring_view text);
    void Press(const std::string& keys); // "Return", "Shift+Tab", "Ctrl+V", "Menu"

    CMessageLoop& MessageLoop() { return m_host.message_loop(); }
    void RunPending();
    // Runs messages and timers until the condition holds. Returns false after twenty seconds.
    bool RunUntil(const std::function<bool()>& condition);
    // Runs the action from the next message loop that has nothing else to do, such as that of a modal dialog.
    void Later(std::function<void()> action);

    Screenshot See();
    bool HasStalePixels();                        // whether painting all windows again changes the picture
    void SaveScreenshot(const std::string& path); // a PNG with the screen's real resolution

private:
    class Input;

    Screenshot TakeScreenshot();

    ZRILibrary::ApplicationHost m_host;
    std::unique_ptr<Input> m_input;
    std::deque<LayoutFile> m_files;
    RootPtr m_root;
};
