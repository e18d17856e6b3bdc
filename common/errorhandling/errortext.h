#pragma once
// The text of an error, and how an error is passed across an interface.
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
    explicit ErrorText(HRESULT errorCode); // takes the description from LookupErrorMessage
    // An error object for a different code is ignored. From a foreign error object only the description is used.
    ErrorText(HRESULT errorCode, const ErrorInfoPtr& errorInfo, void* const* sites, size_t count);

    std::wstring Format(unsigned flags = 0) const;
    bool Parse(std::wstring_view text); // the reverse of Format; changes nothing if it returns false
    bool SetFromErrorInfo(const ErrorInfoPtr& errorInfo);
    void AppendCallSites(void* const* sites, size_t count);

    HRESULT code = S_OK;
    std::wstring description;
    std::wstring callSites;
};

ErrorText MakeErrorText(const HRES& result);
std::wstring FormatErrorText(const HRES& result, unsigned flags = 0);

// Describes the current exception: an HRX with all its details, std::bad_alloc as E_OUTOFMEMORY, any other
// std::exception as E_FAIL with its message. Call it only inside a catch block.
ErrorText CurrentExceptionText();

// Never empty: returns "<no description>" for an unknown code.
std::wstring LookupErrorMessage(HRESULT code);

// At an interface boundary, catch HRX by reference and return this function's result. It stores the full text in the
// thread's error object, from which the caller's HRESULT check restores it. The details are appended to the
// description.
HRESULT ReportHRX(const HRES& error, std::wstring_view details = {});
// The same for CurrentExceptionText; only inside a catch block.
HRESULT ReportCurrentException() noexcept;
// Reports a failure without throwing. The text, if given, is appended to the description unchanged.
HRESULT SetErrorInfoFromHResult(HRESULT code);
HRESULT SetErrorInfoFromHResultWithText(HRESULT code, const wchar_t* text);

// Runs the body of an interface operation and converts any exception to an HRESULT.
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
