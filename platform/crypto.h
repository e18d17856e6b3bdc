#pragma once
// Digests and the text forms of binary data.

#include "platform/errors.h"

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class Md5Hash {
public:
    Md5Hash(); // throws std::bad_alloc
    ~Md5Hash();
    Md5Hash(const Md5Hash&) = delete;
    Md5Hash& operator=(const Md5Hash&) = delete;

    void Add(const void* data, size_t size);
    std::vector<std::byte> Finish(); // 16 bytes; do not use the object afterwards

private:
    struct Context;
    std::unique_ptr<Context> m_context;
};

std::string HexFromBytes(std::span<const std::byte> bytes); // lower case, no separators
// Return false unless the text is pairs of hex digits or padded Base64, respectively. White space is skipped.
bool BytesFromHex(std::string_view text, std::vector<std::byte>& bytes);
bool BytesFromBase64(std::string_view text, std::vector<std::byte>& bytes);
