#pragma once
// Attribute values: how each type is stored in bytes, and how a stored value turns into any other type.
//
//   Empty                          nothing
//   Utf8String, Utf16String        the characters and a final NUL; wide characters have the size of wchar_t
//   Int32 ... UInt64, Bool, Guid   4, 8, 1 and 16 bytes, as they lie in memory
//   Binary                         any bytes
//   lists                          the items back to back; there are no lists of Empty or Binary
//
// Conversions are lenient where people write values by hand ("0x1F", "010" is 8, "true") and saturate text that is out
// of range. They work on their arguments alone and throw HRX.

#include "general/datalayer/hvnode.h"

#include <cstddef>
#include <string_view>
#include <vector>

// A value's bytes, owned by somebody else; the type travels beside them.
struct ValueBlob {
    const std::byte* data = nullptr;
    uint32_t size = 0;
};

// The output of a conversion. It keeps counting when the buffer is full or null, so that one pass tells the size that
// the whole result needs; the buffer then holds the pieces that fitted.
class BlobWriter {
public:
    BlobWriter(void* buffer, uint32_t capacity) : m_buffer(static_cast<std::byte*>(buffer)), m_capacity(capacity) {}

    bool Append(const void* data, size_t size); // null data: zero bytes
    uint32_t Length() const;                    // throws E_OUTOFMEMORY when it is more than a value can hold

private:
    std::byte* m_buffer;
    uint32_t m_capacity;
    uint64_t m_length = 0;
};

// Whether the bytes have the stored form of the type. Throws HVNODE_E_VALUE_TYPE when there is no such type.
bool IsValidValue(uint16_t type, const void* data, uint32_t size);

// Writes as much of the result as fits and stores the size that all of it needs; a short buffer is no failure.
void ConvertValue(uint16_t storedType, const void* data, uint32_t size, uint16_t requestedType, void* buffer,
                  uint32_t capacity, uint32_t* neededSize);

// Makes type, data and size describe the converted value, which then lives in `storage`. They stay as they were when
// the type is the requested one already, or when the conversion fails. The source must not lie in `storage`.
void ConvertValueInPlace(uint16_t& type, const std::byte*& data, uint32_t& size, uint16_t requestedType,
                         std::vector<std::byte>& storage);

// False when there is no way from one type to the other.
bool TryConvertValue(uint16_t requestedType, BlobWriter& out, uint16_t storedType, ValueBlob source);

// The quick way for what documents hold almost always: bools as they are written, and decimal numbers with few enough
// digits for the type. Answers the size of the value, or 0 for a text that needs ConvertValue.
uint32_t ParsePlainText(std::string_view text, uint16_t requestedType, uint64_t& value);
