#include "common/errorhandling/errortext.h"

#include "common/errorhandling/textstream.h"
#include "platform/text.h"

#include <algorithm>
#include <new>

namespace {

// Marks an error object whose description is the full text of an ErrorText.
constexpr GUID fullTextMark = "{64107A4E-9383-4398-97FF-EE55F0DA7FDF}"_guid;

// Sets the thread's error object and returns the code of the described error. If memory runs out, only the description
// is lost and `code` is returned.
template <class Describe>
HRESULT Publish(HRESULT code, Describe describe) noexcept
{
    try {
        const ErrorText text = describe();
        SetErrorInfo(std::make_shared<ErrorInfo>(ErrorInfo{fullTextMark, text.Format()}));
        return text.code;
    } catch (...) {
        SetErrorInfo(nullptr);
        return code;
    }
}

} // namespace

ErrorText::ErrorText(HRESULT errorCode) : code(errorCode), description(LookupErrorMessage(errorCode))
{
}

ErrorText::ErrorText(HRESULT errorCode, const ErrorInfoPtr& errorInfo, void* const* sites, size_t count)
{
    if (errorInfo && SetFromErrorInfo(errorInfo) && code != errorCode)
        *this = {}; // the error object describes a different failure
    code = errorCode;
    if (description.empty())
        description = LookupErrorMessage(errorCode);
    AppendCallSites(sites, count);
}

std::wstring ErrorText::Format(unsigned flags) const
{
    std::wstring text;
    if (!(flags & ErrorTextWithoutCode))
        text = FormatText(L"0x%08X ", uint32_t(code));
    if (!(flags & ErrorTextWithoutDescription))
        text += description;
    if (!(flags & ErrorTextWithoutCallSites) && !callSites.empty())
        text += L" [" + callSites + L"]";
    text.resize(text.find_last_not_of(L" \t\r\n") + 1);
    return text;
}

bool ErrorText::Parse(std::wstring_view text)
{
    TextNumberEnd end;
    const uint32_t number = TextToUInt32(text, 0, &end);
    if (end.length == 0)
        return false;

    std::wstring_view rest = text.substr(end.length);
    std::wstring_view sites;
    rest = rest.starts_with(L' ') ? rest.substr(1) : std::wstring_view();
    // A description may end in brackets too, such as those of a folder's name.
    const size_t bracket = std::min(rest.rfind(L'['), rest.size());
    if (rest.ends_with(L']') && rest.substr(bracket).starts_with(L"[0x")) {
        sites = rest.substr(bracket + 1, rest.size() - bracket - 2);
        rest = rest.substr(0, bracket);
        rest = rest.substr(0, rest.find_last_not_of(L" \t\r\n") + 1);
    }
    code = MakeResult(number);
    description = rest;
    callSites = sites;
    return true;
}

bool ErrorText::SetFromErrorInfo(const ErrorInfoPtr& errorInfo)
{
    if (errorInfo->guid == fullTextMark)
        return Parse(errorInfo->description);
    description = errorInfo->description;
    return false;
}

void ErrorText::AppendCallSites(void* const* sites, size_t count)
{
    // An error object that is never read stays on its thread, and the next error with the same code extends it. Without
    // a limit the list would grow indefinitely.
    constexpr size_t MaximumLength = 1000;
    if (callSites.size() > MaximumLength)
        return;
    TextStream list;
    for (size_t i = 0; i < count; ++i)
        list << (i != 0 ? L"," : callSites.empty() ? L"" : L";") << L"0x" << sites[i];
    callSites += list.Text();
}

ErrorText MakeErrorText(const HRES& result)
{
    const HRES::CallSites& sites = result.GetCallSites();
    size_t count = result.Failed() ? sites.size() : 0;
    while (count != 0 && !sites[count - 1])
        --count;
    return ErrorText(result.GetCode(), result.GetErrorInfo(), sites.data(), count);
}

std::wstring FormatErrorText(const HRES& result, unsigned flags)
{
    return MakeErrorText(result).Format(flags);
}

ErrorText CurrentExceptionText()
{
    try {
        throw;
    } catch (const HRX& error) {
        return MakeErrorText(error);
    } catch (const std::bad_alloc&) {
        return ErrorText(E_OUTOFMEMORY);
    } catch (const std::exception& error) {
        ErrorText text(E_FAIL);
        text.description = WideFromUtf8(error.what());
        return text;
    } catch (...) {
        return ErrorText(E_FAIL);
    }
}

HRESULT ReportHRX(const HRES& error, std::wstring_view details)
{
    if (error.Succeeded())
        return error.GetCode();
    return Publish(error.GetCode(), [&] {
        ErrorText text = MakeErrorText(error);
        text.description += details;
        return text;
    });
}

HRESULT ReportCurrentException() noexcept
{
    return Publish(E_OUTOFMEMORY, &CurrentExceptionText);
}

HRESULT SetErrorInfoFromHResult(HRESULT code)
{
    return SetErrorInfoFromHResultWithText(code, L"");
}

HRESULT SetErrorInfoFromHResultWithText(HRESULT code, const wchar_t* text)
{
    return Publish(code, [&] {
        ErrorText error(code);
        error.description += text;
        return error;
    });
}
