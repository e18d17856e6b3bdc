#include "ui/common/controlbase.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/app/message_boxes.h"
#include "common/zri/app/window_relations.h"
#include "common/zri/signals/zri_messages.h"
#include "common/zri/zri_signals_batch.h"

using namespace ZRILibrary;
using zri::signals::emit_signal;

namespace {

const ClassSlots<ControlBase> slots{
    L"ControlBase",
    make_slot<&ControlBase::LoadData>(L"LoadData"),
    make_slot<&ControlBase::LoadDataWithResult>(L"LoadDataWithResult"),
    make_slot<&ControlBase::SaveData>(L"SaveData"),
    make_slot<&ControlBase::SaveDataWithResult>(L"SaveDataWithResult"),
    make_slot<&ControlBase::OnModifyData>(L"OnModifyData"),
    make_slot<&ControlBase::ResetData>(L"ResetData"),
    make_slot<&ControlBase::ShowWarningOnSave>(L"ShowWarningOnSave"),
};

void flush_signal_messages()
{
    for (MSG message; PeekMessageW(&message, nullptr, WM_ZRI_SIGNAL, WM_ZRI_SIGNAL, PM_REMOVE);) {
        if (message.message == WM_QUIT) { // passes every filter, and is meant for the main loop
            PostQuitMessage(int(message.wParam));
            return;
        }
        DispatchMessageW(&message);
    }
}

} // namespace

bool ControlBase::on_init()
{
    if (!ZriChildWindowControl::on_init())
        return false;
    LoadData(m_dataNode);
    return true;
}

void ControlBase::LoadData(const HVNodePtr& node)
{
    load_data(node, true);
}

LONG ControlBase::LoadDataWithResult(const HVNodePtr& node)
{
    return load_data(node, false) ? 0 : 1;
}

void ControlBase::ResetData(const HVNodePtr& node)
{
    m_dataNode = node;
    m_loaded = false;
    load_data(node, true);
}

bool ControlBase::load_data(const HVNodePtr& node, bool unchecked)
{
    if (!m_dataNode)
        m_dataNode = node;
    if (!is_initialized() || !m_dataNode || m_loaded)
        return true;
    const ControlPtr self = safe_shared_from_this();
    try {
        bool result = true;
        if (unchecked)
            DoLoadData(m_dataNode);
        else
            result = DoLoadDataWithResult(m_dataNode);
        update_layout(true);
        flush_signal_messages(); // what the load has posted is no change by the user
        m_loaded = true;
        return result;
    } catch (const HRX& error) {
        LogFailed(L"ControlBase::load_data", error);
        ZriControlBase* const root = from_window(find_root_window(get_hwnd()));
        emit_signal<HRES>(root ? root : this, L"show_error_message_box", error);
        return false;
    }
}

void ControlBase::SaveData(const HVNodePtr& node)
{
    if (is_initialized())
        DoSaveData(node);
}

LONG ControlBase::SaveDataWithResult(const HVNodePtr& node)
{
    return !is_initialized() || DoSaveDataWithResult(node) ? 0 : 1;
}

void ControlBase::OnModifyData()
{
    if (m_loaded)
        emit_signal(this, L"data_changed");
}

void ControlBase::ShowWarningOnSave(const std::wstring& message, const std::wstring& signal,
                                    const std::wstring& focusPath)
{
    message_box(message, MessageBoxWarning);
    if (!signal.empty())
        emit_signal(this, signal);
    if (!focusPath.empty())
        set_kbd_focus_by_path(focusPath);
}
