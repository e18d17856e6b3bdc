#pragma once
// What a failure reads like, and how it crosses an interface.
//
// The full text is "0x80070002 The file cannot be found [0x…,0x…]": code, description, call sites. Descriptions
// come from the program's message table first, then from the system's messages.

#include "common/errorhandling/results.h"

#include <string>
#include <string_view>

enum ErrorTextFlags : unsigned {
    ErrorTextWithoutCode = 1,
    ErrorTextWithoutDescription = 2,
    ErrorTextWithoutCallSites = 4,
    ErrorTextDescriptionOnly = ErrorTextWithoutCode | ErrorTextWithoutCallSites,
};

class ErrorText {
public:
    ErrorText() = default;
    explicit ErrorText(HRESULT errorCode); // with the description that LookupErrorMessage has
    // An error object that tells of another code is ignored; a foreign one lends its description.
    ErrorText(HRESULT errorCode, const ErrorInfoPtr& errorInfo, void* const* sites, size_t count);

    std::wstring Format(unsigned flags = 0) const;
    bool Parse(std::wstring_view text); // the reverse of Format; false leaves everything as it was
    bool SetFromErrorInfo(const ErrorInfoPtr& errorInfo);
    void AppendCallSites(void* const* sites, size_t count);

    HRESULT code = S_OK;
    std::wstring description;
    std::wstring callSites;
};

ErrorText MakeErrorText(const HRES& result);
std::wstring FormatErrorText(const HRES& result, unsigned flags = 0);

// Whatever is in flight: an HRX with all that it carries, std::bad_alloc as E_OUTOFMEMORY, any other std::exception as
// E_FAIL with its own message. Call it only inside a catch block.
ErrorText CurrentExceptionText();

// Never empty: "<no description>" for a code that nobody knows.
std::wstring LookupErrorMessage(HRESULT code);

// The edge of an interface operation: catch HRX by reference and return this. The thread's error object then carries
// the full text, and the caller that checks the HRESULT gets it back.
HRESULT ReportHRX(const HRES& error);
// The same for CurrentExceptionText; only inside a catch block.
HRESULT ReportCurrentException() noexcept;
// For a failure that needs no exception. The text follows the description as it stands.
HRESULT SetErrorInfoFromHResult(HRESULT code);
HRESULT SetErrorInfoFromHResultWithText(HRESULT code, const wchar_t* text);

// Runs the body of an interface operation: no exception leaves it.
template <class Body>
HRESULT InterfaceBody(Body&& body) noexcept
{
    try {
        body();
        return S_OK;
    } catch (...) {
        return ReportCurrentException();
    }
}
