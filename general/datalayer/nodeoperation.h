#pragma once
// What the operations of the node share.

#include "common/errorhandling/errorhandling.h"

// Runs an operation and turns what it throws into its result. Results that callers expect, such as a missing
// attribute, are returned by the body: they are far too frequent to be thrown.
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

// Gives out a text by the rules of IHVNode. A list carries its own NULs and gets no further one.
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
