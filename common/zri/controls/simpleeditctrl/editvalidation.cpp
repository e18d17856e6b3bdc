#include "common/zri/controls/simpleeditctrl/editvalidation.h"

#include "common/helpers/strings.h"
#include "common/zri/markup/attributes.h"
#include "platform/text.h"

#include <cerrno>
#include <clocale>
#include <cwchar>

namespace ZRILibrary {

namespace {

constexpr FlagName format_names[] = {
    {L"INTEGER", InputFormat::integer}, {L"DOUBLE", InputFormat::real}, {L"REGEX", InputFormat::regex}};
constexpr FlagName trigger_names[] = {{L"CHANGE", ValidateTrigger::change},
                                      {L"LOSTFOCUS", ValidateTrigger::lost_focus},
                                      {L"MANUAL", ValidateTrigger::manual}};

// Returns nothing unless the whole text is a number that the type can hold.
template <class Number>
std::optional<Number> parse_number(const std::wstring& text)
{
    wchar_t* end = nullptr;
    Number number{};
    errno = 0;
    if constexpr (std::is_integral_v<Number>) {
        number = std::wcstoll(text.c_str(), &end, 10);
    } else {
        // The decimal separator is a point, whatever locale the toolkit has set for the process.
        static const locale_t classic = newlocale(LC_ALL_MASK, "C", nullptr);
        number = wcstod_l(text.c_str(), &end, classic);
    }
    if (text.empty() || end != text.c_str() + text.size() || errno == ERANGE)
        return std::nullopt;
    return number;
}

void read_bound(const HVNodePtr& properties, const wchar_t* name, EditRules::Bound& bound)
{
    if (properties.HasAttribute(name))
        bound = {.value = get_int64_attribute(properties, name), .used = true};
}

std::optional<std::wstring> correction_to(const EditRules& rules, const EditRules::Bound& bound)
{
    return rules.auto_correct && bound.used ? std::optional(std::to_wstring(bound.value)) : std::nullopt;
}

std::wstring range_message(const EditRules& rules)
{
    if (!rules.minimum.used && !rules.maximum.used)
        return {};
    return FormatText(LoadStringResource(EditString::value_between).c_str(),
                      rules.minimum.used ? rules.minimum.value : INT64_MIN,
                      rules.maximum.used ? rules.maximum.value : INT64_MAX);
}

template <class Number>
std::optional<EditRefusal> check_number(const EditRules& rules, const std::wstring& text)
{
    if (text.empty()) {
        if (rules.allow_empty)
            return std::nullopt;
        return EditRefusal{LoadStringResource(EditString::empty_value), correction_to(rules, rules.minimum)};
    }
    const std::optional<Number> number = parse_number<Number>(text);
    if (!number)
        return EditRefusal{range_message(rules), std::nullopt};
    // Written so that a NaN fails.
    const bool fitsMinimum = !rules.minimum.used || *number >= Number(rules.minimum.value);
    const bool fitsMaximum = !rules.maximum.used || *number <= Number(rules.maximum.value);
    if (fitsMinimum && fitsMaximum)
        return std::nullopt;
    return EditRefusal{range_message(rules), correction_to(rules, fitsMaximum ? rules.minimum : rules.maximum)};
}

std::optional<EditRefusal> check_pattern(const EditPattern& pattern, const std::wstring& text)
{
    const EditPattern::Match match = pattern.match(text);
    if (match == EditPattern::Match::Yes)
        return std::nullopt;
    if (match == EditPattern::Match::GivenUp)
        return EditRefusal{};
    return EditRefusal{LoadStringResource(EditString::invalid_value), std::nullopt};
}

} // namespace

void EditRules::read(const HVNodePtr& properties)
{
    if (!properties)
        return;
    read_bound(properties, L"min_value", minimum);
    read_bound(properties, L"max_value", maximum);
    allow_empty = properties.GetBoolAttributeOr(L"allow_empty_value", !properties.HasAttribute(L"min_value"));
    pattern = EditPattern(Trim(get_string_attribute(properties, L"regexp")));
    read_flags_attribute(properties, L"input_format", format_names, input_format);
    read_flags_attribute(properties, L"validate_trigger", trigger_names, trigger);
    auto_correct = get_int_attribute(properties, L"auto_correct") != 0;
    error_text = get_string_attribute(properties, L"validation_error_text");
}

std::optional<EditRefusal> EditRules::check(const std::wstring& text) const
{
    std::optional<EditRefusal> refusal;
    if (input_format & InputFormat::integer)
        refusal = check_number<int64_t>(*this, text);
    else if (input_format & InputFormat::real)
        refusal = check_number<double>(*this, text);
    if (!refusal && (input_format & InputFormat::regex))
        refusal = check_pattern(pattern, text);
    if (!refusal && !allow_empty && text.empty())
        refusal = EditRefusal{LoadStringResource(EditString::empty_value), std::nullopt};
    if (refusal && !error_text.empty())
        refusal->message = error_text;
    return refusal;
}

bool is_ipv4_address(const std::wstring& text)
{
    const std::vector<std::wstring> parts = SplitString(text, L".");
    return parts.size() == 4 && std::ranges::all_of(parts, [](const std::wstring& part) {
               const std::optional<int64_t> number = parse_number<int64_t>(part);
               return number && *number >= 0 && *number <= UINT8_MAX;
           });
}

} // namespace ZRILibrary
