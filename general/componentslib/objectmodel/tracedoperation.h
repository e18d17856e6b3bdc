#pragma once
// Wraps the body of an interface operation: traces it in the log, and converts an exception to a logged HRESULT with
// error text for the caller. Never throws.
//
//     return TracedOperation(L"CThing::Load", [&] { HRX hr = file.Read(); ... });
//
// The body may return an HRESULT, to report a result other than S_OK.

#include "common/errorhandling/errorhandling.h"

#include <source_location>
#include <string_view>
#include <type_traits>

// Logs "<operation> failed: <error text>" and returns the HRESULT for the caller. Only inside a catch block.
HRESULT ReportFailedOperation(std::wstring_view operation, int severity = ERR,
                              std::source_location place = std::source_location::current()) noexcept;

template <class Body>
HRESULT TracedOperation(const wchar_t* operation, Body&& body, int traceSeverity = DBG, int failureSeverity = ERR,
                        std::source_location place = std::source_location::current()) noexcept
{
    const TraceScope trace(traceSeverity, operation, place);
    try {
        if constexpr (std::is_same_v<decltype(body()), HRESULT>)
            return body();
        else
            return body(), S_OK;
    } catch (...) {
        return ReportFailedOperation(operation, failureSeverity, place);
    }
}
