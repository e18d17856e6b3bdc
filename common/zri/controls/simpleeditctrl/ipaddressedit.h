#pragma once
// The edit for an IPv4 address, tag "edit.ip_address". Only a complete address is valid, so a layout in which the user
// types one sets "validate_trigger" to MANUAL or LOSTFOCUS, and its owner calls Validate.

#include "common/zri/controls/simpleeditctrl/simpleeditctrl.h"

namespace ZRILibrary {

class IpAddressEditCtrl final : public CSimpleEditCtrl {
public:
    IpAddressEditCtrl();

    ControlPtr clone() override { return clone_as<IpAddressEditCtrl>(); }
    bool ValidateText(std::wstring& text, bool silent) override;
};

} // namespace ZRILibrary
