#pragma once
// What the operations of an interface have around their bodies: a trace in the log, and a failure that is logged and
// handed to the caller with its text. Nothing is thrown.
//
//     return TracedOperation(L"CThing::Load", [&] { HRX hr = file.Read(); ... });
//
// A body that returns a HRESULT tells more than S_OK with it.

#include "common/errorhandling/errorhandling.h"

#include <source_location>
#include <string_view>
#include <type_traits>

// Only inside a catch block: "<operation> failed: <error text>", and the HRESULT for the caller.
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
