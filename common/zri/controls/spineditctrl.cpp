#include "common/zri/controls/spineditctrl.h"

#include "common/errorhandling/log.h"
#include "common/zri/controls/decimal_text.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {
namespace {

// The slots of the inner edit that a layout may call on the spin edit.
constexpr const wchar_t* forwarded_slots[] = {L"SetMinValue",    L"SetMaxValue",   L"SetUseMinValue",
                                              L"SetUseMaxValue", L"SaveSelection", L"RestoreSelection",
                                              L"ShowToolTip"};

void hand_properties_on(const HVNodePtr& properties, ZriControlBase& edit)
{
    if (HVNodePtr merged = edit.get_control_props(); merged && properties) {
        CopyAttributes(properties, merged);
        edit.set_properties(merged);
    }
}

} // namespace

ControlPtr SpinEditCtrl::clone()
{
    const auto copy = clone_as<SpinEditCtrl>();
    copy->m_parts.copied_from(m_parts);
    return copy;
}

bool SpinEditCtrl::load_own_layout(const HVNodePtr& /*node*/, ZriLoader& /*loader*/)
{
    make_loader()->load_external_item(get_items(), L"spinedit.xml", {}, true); // on_init reports a missing edit
    return true;
}

bool SpinEditCtrl::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    const ItemPtr editItem = get_items()->find_item(L"edit");
    m_edit = editItem ? editItem->window_control : nullptr;
    if (!m_edit) {
        LOG(WARN, L"ZRI: the spin edit has no item 'edit' with a control");
        return ZriControl::on_init();
    }

    const HVNodePtr props = get_control_props();
    hand_properties_on(props, *m_edit);
    const bool initialized = ZriControl::on_init();
    m_parts.connect(m_edit.get(), L"string_value_changed", this, L"string_value_changed");
    for (const wchar_t* const name : forwarded_slots)
        m_parts.connect(this, name, m_edit.get(), name);
    if (props) {
        m_step = get_int_attribute(props, L"step", m_step);
        SetInt64Value(get_int64_attribute(props, L"value"));
    }
    return initialized;
}

std::wstring SpinEditCtrl::GetStringValue()
{
    return m_edit ? m_edit->get_window_text() : std::wstring();
}

void SpinEditCtrl::SetStringValue(const std::wstring& text)
{
    if (const ControlPtr edit = m_edit)
        edit->SetStringValue(text);
}

int64_t SpinEditCtrl::GetInt64Value()
{
    return parse_decimal(GetStringValue()).value_or(0);
}

int32_t SpinEditCtrl::GetIntValue()
{
    return int32_t(std::clamp<int64_t>(GetInt64Value(), INT32_MIN, INT32_MAX));
}

void SpinEditCtrl::add_to_value(int64_t amount)
{
    const int64_t value = GetInt64Value();
    SetInt64Value((amount > 0 ? std::min(value, INT64_MAX - amount) : std::max(value, INT64_MIN - amount)) + amount);
}

int SpinEditCtrl::fire_onclick(const ItemPtr& item)
{
    if (item && item->name == L"up_button")
        StepUp();
    else if (item && item->name == L"down_button")
        StepDown();
    else
        return ZriControl::fire_onclick(item);
    return EventHandled | EventNoDoubleClick;
}

} // namespace ZRILibrary
