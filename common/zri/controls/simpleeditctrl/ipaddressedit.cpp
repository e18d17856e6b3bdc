#include "common/zri/controls/simpleeditctrl/ipaddressedit.h"

#include "common/helpers/strings.h"
#include "common/zri/markup/layout_nodes.h"

namespace ZRILibrary {

namespace {

// One to four groups of at most three digits.
constexpr const wchar_t* address_pattern = LR"(([0-9]{0,3})|([0-9]{0,3}\.[0-9]{0,3})|)"
                                           LR"(([0-9]{0,3}\.[0-9]{0,3}\.[0-9]{0,3})|)"
                                           LR"(([0-9]{0,3}\.[0-9]{0,3}\.[0-9]{0,3}\.[0-9]{0,3}))";

} // namespace

// The presets are properties, so that a layout can replace each of them.
IpAddressEditCtrl::IpAddressEditCtrl()
{
    m_rules.input_format = InputFormat::regex;
    HVNodePtr properties = make_node(L"control.props");
    properties.SetStringAttribute(L"regexp", address_pattern);
    properties.SetStringAttribute(L"validation_error_text", LoadStringResource(EditString::invalid_ip_address));
    create_storage(properties);
}

bool IpAddressEditCtrl::ValidateText(std::wstring& text, bool silent)
{
    if (!CSimpleEditCtrl::ValidateText(text, silent))
        return false;
    if (is_ipv4_address(text))
        return true;
    if (!silent) {
        const std::wstring& message = m_rules.error_text;
        ShowToolTip(message.empty() ? LoadStringResource(EditString::invalid_value) : message, {}, TTI_ERROR);
    }
    return false;
}

} // namespace ZRILibrary
