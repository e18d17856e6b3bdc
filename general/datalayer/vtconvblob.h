#pragma once
// The text form of binary values: "HEX:01ab". "B64:" followed by padded Base64 is read too.

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

std::string BinaryToString(std::span<const std::byte> bytes);
void BinaryToString(std::span<const std::byte> bytes, std::wstring& text);

// Throws HRX: E_INVALIDARG without one of the two prefixes, ERROR_INVALID_DATA for digits that do not decode.
void StringToBinary(std::string_view text, std::vector<std::byte>& bytes);
void StringToBinary(std::wstring_view text, std::vector<std::byte>& bytes);
