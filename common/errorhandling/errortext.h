#pragma once
// What a failure reads like, and how it crosses an interface.
//
// The full text is "0x80070002 The system cannot find the file [0x…,0x…]": code, description, call sites. Descriptions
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
    // An error object that tells of another code is ignored; a foreign one lends its description.
    ErrorText(HRESULT code, const ErrorInfoPtr& errorInfo, void* const* callSites, size_t count);

    std::wstring Format(unsigned flags = 0) const;
    bool Parse(std::wstring_view text); // the reverse of Format; false leaves everything as it was
    bool SetFromErrorInfo(const ErrorInfoPtr& errorInfo);
    void AppendCallSites(void* const* callSites, size_t count);

    HRESULT code = S_OK;
    std::wstring description;
    std::wstring callSites;
};

std::wstring FormatErrorText(const HRES& result, unsigned flags = 0);

// Never empty: "<no description>" for a code that nobody knows.
std::wstring LookupErrorMessage(HRESULT code);

// The edge of an interface operation: catch HRX by reference and return this. The thread's error object then carries
// the full text, and the caller that checks the HRESULT gets it back.
HRESULT ReportHRX(const HRX& error);
HRESULT SetErrorInfoFromHResult(HRESULT code);
HRESULT SetErrorInfoFromHResultWithText(HRESULT code, const wchar_t* text);

// Runs the body of an interface operation: no exception leaves it.
template <class Body>
HRESULT InterfaceBody(Body&& body) noexcept;

// Turns whatever is in flight into an HRX-like code with error info set: HRX as it is, std::bad_alloc E_OUTOFMEMORY,
// any other std::exception E_FAIL with its message. Call it only inside a catch block.
HRESULT ReportCurrentException() noexcept;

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
