#include "common/helpers/flagset.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/strings.h"
#include "platform/files.h"
#include "platform/text.h"

constinit thread_local FlagSource CurrentFlagSource;

namespace {

std::wstring DescribeSource()
{
    const auto& [attribute, document] = CurrentFlagSource;
    return (attribute ? L" in '" + std::wstring(attribute) + L"'" : L"") +
           (document ? L": " + DisplayPath(*document) : L"");
}

} // namespace

bool FindFlagName(FlagNameTable table, std::wstring_view name, bool ignoreCase, uint32_t* value)
{
    for (const FlagName& flag : table) {
        if (ignoreCase ? !EqualNoCase(flag.name, name) : flag.name != name)
            continue;
        if (value)
            *value = flag.value;
        return true;
    }
    return false;
}

bool ParseFlagSet(std::wstring_view text, FlagNameTable table, uint32_t* value, bool ignoreCase)
{
    bool recognised = false;
    uint32_t flags = 0;
    for (const std::wstring& part : SplitString(text, L", ", SplitSkipEmpty)) {
        uint32_t flag = 0;
        LONG number = 0;
        if (!FindFlagName(table, part, ignoreCase, &flag)) {
            if (!TryParseLong(part, &number))
                LOG(WARN, L"Unknown name '" << part << L"'" << DescribeSource());
            flag = uint32_t(number);
            if (flag == 0)
                continue;
        }
        flags |= flag;
        recognised = true;
    }
    if (recognised && value)
        *value = flags;
    return recognised;
}
