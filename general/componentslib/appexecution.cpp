#include "general/componentslib/appexecution.h"

#include <array>

namespace {

constexpr std::array<const wchar_t*, 8> AppExecutionStateNames = {
    L"Initial", L"Initializing", L"Initialized", L"Starting", L"Started", L"Running", L"Stopping", L"Stopped"};

} // namespace

std::wstring AppExecutionStateText(int32_t state)
{
    const bool known = state >= 0 && size_t(state) < AppExecutionStateNames.size();
    return (known ? AppExecutionStateNames[size_t(state)] : L"<unk>") + (L'(' + std::to_wstring(state) + L')');
}
