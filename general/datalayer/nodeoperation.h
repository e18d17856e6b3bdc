#pragma once
// Helpers shared by the node's operations.

#include "common/errorhandling/errorhandling.h"

// Runs an operation and converts its exceptions to an HRESULT. The body returns expected failures, such as a missing
// attribute, directly: they are too frequent for exceptions.
template <class Body>
HRESULT RunOperation(int severity, const wchar_t* operation, const wchar_t* argument, Body&& body) noexcept
{
    try {
        return body();
    } catch (...) {
        const wchar_t* quote = argument ? L"'" : L"";
        LOG(severity, operation << (argument ? L"(" : L"") << quote << (argument ? argument : L"") << quote
                                << (argument ? L")" : L"") << L" failed: " << CurrentExceptionText().Format());
        return ReportCurrentException();
    }
}

template <class Body>
HRESULT RunOperation(const wchar_t* operation, Body&& body) noexcept
{
    return RunOperation(DBG3, operation, nullptr, body);
}

// Copies a text to the caller's buffer by the rules of IHVNode. A list contains its own NULs and gets no terminator.
inline HRESULT CopyText(std::wstring_view text, bool terminate, wchar_t* buffer, uint32_t* length)
{
    const uint32_t capacity = *length;
    *length = uint32_t(text.size()) + terminate;
    if (!buffer)
        return S_OK;
    if (capacity < *length)
        return HVNODE_E_SHORT_BUFFER;
    text.copy(buffer, text.size());
    if (terminate)
        buffer[text.size()] = 0;
    return S_OK;
}
