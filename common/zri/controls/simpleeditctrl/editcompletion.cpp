#include "common/zri/controls/simpleeditctrl/editcompletion.h"

#include "common/helpers/strings.h"

namespace ZRILibrary {

void EditCompletions::add(const std::wstring& value)
{
    m_values.emplace(to_lower_invariant(value), value);
}

std::wstring EditCompletions::complete(const std::wstring& text) const
{
    const std::wstring start = to_lower_invariant(Trim(text, L" "));
    const auto first = m_values.lower_bound({start, {}});
    return !start.empty() && first != m_values.end() && first->first.starts_with(start) ? first->second
                                                                                        : std::wstring();
}

} // namespace ZRILibrary
