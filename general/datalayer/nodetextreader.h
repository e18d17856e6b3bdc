#pragma once
// Reads a text that a node operation returns in a buffer.

#include "general/datalayer/hvnode.h"

#include <iterator>
#include <string>

// Most texts fit the first buffer and need one call. `read` takes a buffer and its length in characters, in and out.
template <class Read>
HRESULT ReadNodeText(Read&& read, std::wstring& text)
{
    wchar_t buffer[128];
    uint32_t capacity = uint32_t(std::size(buffer));
    uint32_t length = capacity;
    HRESULT result = read(buffer, &length);
    if (SUCCEEDED(result)) {
        text.assign(buffer, length ? length - 1 : 0);
        return result;
    }
    while (result == HVNODE_E_SHORT_BUFFER && length > capacity) {
        capacity = length;
        text.resize(length - 1);
        result = read(text.data(), &length);
    }
    if (SUCCEEDED(result))
        text.resize(length ? length - 1 : 0);
    return result;
}
