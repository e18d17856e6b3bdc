// The descriptions of error codes.

#include "common/errorhandling/errortext.h"
#include "common/errorhandling/keeplasterror.h"
#include "common/errorhandling/messagemodules.h"
#include "platform/neverdestroyed.h"

#include <map>
#include <mutex>
#include <shared_mutex>

namespace {

// Grows by one text for each distinct code that is looked up.
class ErrorMessageCache {
public:
    bool Find(HRESULT code, std::wstring& text) const
    {
        const std::shared_lock lock(m_mutex);
        const auto known = m_texts.find(code);
        if (known == m_texts.end())
            return false;
        text = known->second;
        return true;
    }

    void Insert(HRESULT code, const std::wstring& text)
    {
        const std::lock_guard lock(m_mutex);
        m_texts.emplace(code, text);
    }

private:
    mutable std::shared_mutex m_mutex;
    std::map<HRESULT, std::wstring> m_texts;
};

ErrorMessageCache& GetErrorMessageCache()
{
    static NeverDestroyed<ErrorMessageCache> cache;
    return *cache;
}

bool IsOwnCode(HRESULT code)
{
    return uint32_t(code) >= 0x80040200 && uint32_t(code) <= 0x8004FFFF;
}

// The modules are loaded on first need; most codes are system codes and need none.
std::wstring AskModules(std::wstring (MessageModules::*find)(DWORD) const, DWORD code)
{
    const MessageModules* modules = MessageModules::Get();
    return modules ? (modules->*find)(code) : std::wstring();
}

std::wstring FindErrorMessage(HRESULT code)
{
    std::wstring text;
    if (IsOwnCode(code))
        text = AskModules(&MessageModules::FindOwnText, DWORD(code));
    if (text.empty())
        text = SystemMessage(DWORD(code));
    if (text.empty())
        text = AskModules(&MessageModules::FindFallbackText, DWORD(code));
    if (text.empty() && HRESULT_FACILITY(code) == FACILITY_WIN32)
        text = AskModules(&MessageModules::FindFallbackText, HRESULT_CODE(code)); // SystemMessage knows both forms
    text.resize(text.find_last_not_of(L" .\r\n") + 1);
    return text;
}

} // namespace

std::wstring LookupErrorMessage(HRESULT code)
{
    const KeepLastError keepLastError;
    std::wstring text;
    if (GetErrorMessageCache().Find(code, text))
        return text;
    text = FindErrorMessage(code);
    const bool found = !text.empty();
    if (!found)
        text = L"<no description>";
    if (found || MessageModules::Get()) // do not cache a miss while the modules are still loading
        GetErrorMessageCache().Insert(code, text);
    return text;
}
