#pragma once
// Attribute values: how each type is stored in bytes, and how a stored value turns into any other type.
//
//   Empty                          no bytes
//   Utf8String, Utf16String        the characters and a final NUL; wide characters have the size of wchar_t
//   Int32 ... UInt64, Bool, Guid   4, 8, 1 and 16 bytes, in native byte order
//   Binary                         any bytes
//   lists                          the items back to back; there are no lists of Empty or Binary
//
// Conversions are lenient where people write values by hand ("0x1F", "010" is 8, "true") and saturate text that is out
// of range. They work on their arguments alone and throw HRX.

#include "general/datalayer/hvnode.h"

#include <cstddef>
#include <string_view>
#include <vector>

// A non-owning view of a value's bytes. The type is passed separately.
struct ValueBlob {
    const std::byte* data = nullptr;
    uint32_t size = 0;
};

// The output of a conversion. It keeps counting when the buffer is full or null, so one pass yields the required size;
// the buffer then holds the parts that fitted.
class BlobWriter {
public:
    BlobWriter(void* buffer, uint32_t capacity) : m_buffer(static_cast<std::byte*>(buffer)), m_capacity(capacity) {}

    bool Append(const void* data, size_t size); // null data appends zeros
    uint32_t Length() const;                    // throws E_OUTOFMEMORY if too large for a value

private:
    std::byte* m_buffer;
    uint32_t m_capacity;
    uint64_t m_length = 0;
};

// Whether the bytes have the stored form of the type. Throws HVNODE_E_VALUE_TYPE when there is no such type.
bool IsValidValue(uint16_t type, const void* data, uint32_t size);

// Writes as much of the result as fits and stores the required size. A buffer that is too small is not an error.
void ConvertValue(uint16_t storedType, const void* data, uint32_t size, uint16_t requestedType, void* buffer,
                  uint32_t capacity, uint32_t* neededSize);

// Converts the value into `storage` and updates type, data and size to describe it. They are unchanged if the type
// already matches or the conversion fails. The source must not be in `storage`.
void ConvertValueInPlace(uint16_t& type, const std::byte*& data, uint32_t& size, uint16_t requestedType,
                         std::vector<std::byte>& storage);

// Returns false if there is no conversion between the two types.
bool TryConvertValue(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source);

// A fast path for the most common values: bool literals, and decimal numbers short enough for the type. Returns the
// size of the value, or 0 if the text needs ConvertValue.
uint32_t ParsePlainText(std::string_view text, uint16_t requestedType, uint64_t& value);
