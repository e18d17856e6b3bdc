#pragma once
// A control that another control owns, and supplies for an item of its layout:
//
//     ControlPtr CZriTable::create_child_control(const std::wstring& type, const HVNodePtr& node)
//     {
//         ControlPtr member = dotted_name_contains(type, L"tableheader") ? m_header.supply(type) : nullptr;
//         return member ? member : ZriControl::create_child_control(type, node);
//     }

#include "common/zri/zri_control.h"

namespace ZRILibrary {

template <class Control>
class MemberControl {
public:
    // Returns an empty pointer while an item hosts the control: two items cannot share one.
    ControlPtr supply(const std::wstring& type) const
    {
        if (m_control->get_host_item())
            return nullptr;
        m_control->set_name(type);
        return m_control;
    }

    Control& get() const { return *m_control; }

private:
    const std::shared_ptr<Control> m_control = std::make_shared<Control>();
};

} // namespace ZRILibrary
