#include "common/zri/controlcore/dialog_wrapper.h"

#include "common/zri/zri_control.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_utils.h"

namespace zri::dialogs {

using namespace ZRILibrary;

namespace {

const ClassSlots<ZriDialogWrapper> slots{
    L"ZriDialogWrapper",
    make_slot<&ZriDialogWrapper::Show>(L"Show"),
    make_slot<&ZriDialogWrapper::Hide>(L"Hide"),
};

// Puts a provider that it does not own at the front of a chain.
class ScopedProvider {
public:
    ScopedProvider(std::shared_ptr<ZriProviderList> chain, IZriChildControlFactory& provider)
        : m_chain(std::move(chain))
        , m_provider(&provider, [](IZriChildControlFactory*) {})
    {
        m_chain->add(m_provider);
    }
    ~ScopedProvider() { m_chain->remove(m_provider); }
    ScopedProvider(const ScopedProvider&) = delete;
    ScopedProvider& operator=(const ScopedProvider&) = delete;

private:
    const std::shared_ptr<ZriProviderList> m_chain;
    const ProviderPtr m_provider;
};

ItemPtr make_host_item(const ControlPtr& control)
{
    ItemPtr item = ZRItem::make_named();
    item->window_control = control;
    item->children = control->get_items();
    item->hwnd = control->is_window() ? control->get_hwnd() : nullptr;
    item->set_layout_rect(item->children->get_background().rect);
    item->set_rect(item->layout.rect, false);
    return item;
}

// A side without a size stays as it is: it takes the room that the dialog's layout gives it.
void fit_sized_sides(const ItemPtr& item, HWND window)
{
    const bool fitWidth = item->get_layout_width() != unset_size || (item->children && item->calc_width);
    const bool fitHeight = item->get_layout_height() != unset_size || (item->children && item->calc_height);
    const SIZE size = measure_item_content(item, fitWidth, fitHeight, window);
    if (fitWidth && size.cx != 0)
        item->set_layout_width(size.cx);
    if (fitHeight && size.cy != 0)
        item->set_layout_height(size.cy);
}

} // namespace

ZriDialogWrapper::ZriDialogWrapper(ControlWeakPtr parent, std::wstring name)
    : m_parent(std::move(parent))
    , m_name(std::move(name))
{
}

void ZriDialogWrapper::load(const std::wstring& layout)
{
    const ControlPtr parent = m_parent.lock();
    if (!parent)
        return;
    const std::unique_ptr<ZriLoader> loader = parent->make_loader();
    loader->context().tabOrder.clear(); // the parent's order names the parent's items
    const ScopedProvider provider(loader->context().providers.lock(), *this);
    m_item = loader->load_item_from_path(layout);
    if (m_item->window_control)
        m_item->window_control->get_load_context().tabOrder = loader->context().tabOrder;
}

ControlPtr ZriDialogWrapper::create_child_control(const std::wstring& type, const HVNodePtr&)
{
    if (m_name.empty() || !dotted_name_contains(type, m_name))
        return nullptr;
    if (!m_ownControl)
        m_ownControl = std::make_shared<ZriControlBase>();
    return m_ownControl;
}

ControlPtr ZriDialogWrapper::dialog_control() const
{
    return m_item ? m_item->window_control : m_ownControl;
}

ControlPtr ZriDialogWrapper::prepare()
{
    if (!m_item && m_ownControl)
        m_item = make_host_item(m_ownControl);
    return dialog_control() ? m_parent.lock() : nullptr;
}

bool ZriDialogWrapper::is_shown() const
{
    const ControlPtr parent = m_parent.lock();
    return parent && m_item && parent->get_popup_item() == m_item && m_item->is_visible() &&
           m_item->window_control->is_initialized();
}

bool ZriDialogWrapper::is_abandoned() const
{
    return !is_shown() || !IsWindowVisible(m_item->window_control->get_hwnd());
}

bool ZriDialogWrapper::create_window()
{
    const ControlPtr parent = prepare();
    if (!parent)
        return false;
    if (parent->get_popup_item())
        parent->close_popup();
    return parent->create_item_window(m_item);
}

void ZriDialogWrapper::set_item_text(const std::wstring& path, const std::wstring& text)
{
    if (!prepare())
        return;
    const ControlPtr control = dialog_control();
    if (const ItemPtr item = control->find_item_by_path(path)) {
        control->set_item_text(item, text);
        fit_sized_sides(item, control->get_measuring_window());
    }
}

void ZriDialogWrapper::set_size(int width, int height)
{
    if (prepare())
        m_item->set_size(width, height, true);
}

LONG ZriDialogWrapper::Show()
{
    const ControlPtr parent = prepare();
    if (!parent)
        return 1;
    signals::emit_signal<ItemPtr>(parent.get(), L"show_dialog", m_item);
    if (!is_shown())
        return 1;
    if (m_item->has_window())
        SetFocus(m_item->hwnd);
    return 0;
}

void ZriDialogWrapper::Hide()
{
    stop();
    const ControlPtr control = m_item ? m_item->window_control : nullptr;
    if (!control)
        return;
    // The parent closes whatever popup it has. After an answer that may already be the next dialog.
    if (is_shown())
        signals::emit_signal(control.get(), L"popup_close");
    const ControlPtr parent = m_parent.lock();
    if (parent && control->get_hwnd() && control->get_hwnd() == GetFocus())
        parent->set_focus();
}

DialogResult ZriDialogWrapper::exec()
{
    if (Show() != 0)
        return DialogResult::None;
    const ControlPtr control = dialog_control();
    connect_signal(control.get(), L"popup_accept", this, L"accept");
    connect_signal(control.get(), L"popup_reject", this, L"reject");
    connect_signal(control.get(), L"popup_close", this, L"cancel");
    if (!is_abandoned()) // in a hidden window there may be no message that ends the loop
        run();
    const DialogResult answer = result(); // Hide may raise "popup_close"
    Hide();
    return answer;
}

std::unique_ptr<ZriDialogWrapper> create_dialog(ZriControlBase* parent, const std::wstring& layout,
                                                const std::wstring& name)
{
    if (!parent)
        return nullptr;
    auto dialog = std::make_unique<ZriDialogWrapper>(parent->weak_from_this(), name);
    dialog->load(layout);
    return dialog->create_window() ? std::move(dialog) : nullptr;
}

} // namespace zri::dialogs
