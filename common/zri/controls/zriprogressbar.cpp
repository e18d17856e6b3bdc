#include "common/zri/controls/zriprogressbar.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/items/item_list.h"
#include "common/zri/zri_loader.h"
#include "common/zri/zri_signals_batch.h"
#include "platform/text.h"

namespace ZRILibrary {
namespace {

const ClassSlots<CZriProgressBar> slots{
    L"CZriProgressBar",
    make_slot<&CZriProgressBar::SetMaxValue>(L"SetMaxValue"),
    make_slot<&CZriProgressBar::SetMinValue>(L"SetMinValue"),
    make_slot<&CZriProgressBar::SetValue>(L"SetValue"),
};

} // namespace

bool CZriProgressBar::load_own_layout(const HVNodePtr& /*node*/, ZriLoader& /*loader*/)
{
    make_loader()->load_external_item(get_items(), L"progressbar.xml", {}, true); // on_init reports missing items
    return false;
}

bool CZriProgressBar::on_init()
{
    const ControlPtr self = safe_shared_from_this();
    const HVNodePtr props = get_control_props();
    m_minimum = get_int_attribute(props, L"min_value", m_minimum);
    m_maximum = get_int_attribute(props, L"max_value", m_maximum);
    if (uint32_t value = 0; try_get_ulong_attribute(props, L"value", value)) {
        m_value = int32_t(value);
        UpdateValue(m_value, true);
    }
    m_track = get_items()->find_item(L"track");
    m_progress = get_items()->find_item(L"progress");
    const HRX found = m_track.expired() || m_progress.expired() ? E_FAIL : S_OK;
    resize_progress();
    return ZriControl::on_init();
}

void CZriProgressBar::set_rect(const RECT& rect, bool update)
{
    const ControlPtr self = safe_shared_from_this();
    const RECT previous = get_rect();
    ZriControl::set_rect(rect, update);
    if (is_initialized() && !EqualRect(&previous, &rect))
        UpdateValue(m_value, true);
}

void CZriProgressBar::update_layout(bool full)
{
    ZriControl::update_layout(full);
    UpdateValue(m_value, true);
}

void CZriProgressBar::SetMinValue(int32_t minimum)
{
    m_minimum = minimum;
    UpdateValue(m_value, true);
}

void CZriProgressBar::SetMaxValue(int32_t maximum)
{
    m_maximum = maximum;
    UpdateValue(m_value, true);
}

int32_t CZriProgressBar::track_width() const
{
    const ItemPtr track = m_track.lock();
    return track ? std::max(track->get_width(), 0) : 0;
}

int32_t CZriProgressBar::effective_maximum() const
{
    return m_maximum > 0 ? m_maximum : track_width();
}

void CZriProgressBar::UpdateValue(int32_t requested, bool force)
{
    const int32_t value = std::min(std::max(m_minimum, requested), effective_maximum());
    const bool changed = std::exchange(m_value, value) != value;
    if (changed || force)
        resize_progress();
    if (changed)
        announce_value();
}

void CZriProgressBar::resize_progress()
{
    if (const ItemPtr progress = m_progress.lock()) {
        const int64_t done = std::max<int64_t>(int64_t(m_value) - m_minimum, 0);
        const auto width = LONG(range() > 0 ? (track_width() * done + range() - 1) / range() : 0);
        progress->set_layout_width(width);
        progress->set_visible(width > 0); // an item without a width would fill the track
    }
    invalidate();
}

void CZriProgressBar::announce_value()
{
    const ControlPtr self = safe_shared_from_this();
    zri::signals::emit_signal<int>(this, L"int_value_changed", int(m_value));
    const int percent = range() > 0 ? int(((int64_t(m_value) - m_minimum) * 100 + range() / 2) / range()) : 0;
    zri::signals::emit_signal<int>(this, L"PercentChanged", percent);
    zri::signals::emit_signal<std::wstring>(this, L"string_value_changed", FormatText(L"%d %%", percent));
}

} // namespace ZRILibrary
