#include "platform/crypto.h"

#include <openssl/evp.h>

#include <algorithm>
#include <new>

struct Md5Hash::Context {
    EVP_MD_CTX* digest = EVP_MD_CTX_new();

    ~Context() { EVP_MD_CTX_free(digest); }
};

Md5Hash::Md5Hash() : m_context(std::make_unique<Context>())
{
    if (!m_context->digest || EVP_DigestInit_ex(m_context->digest, EVP_md5(), nullptr) != 1)
        throw std::bad_alloc();
}

Md5Hash::~Md5Hash() = default;

void Md5Hash::Add(const void* data, size_t size)
{
    EVP_DigestUpdate(m_context->digest, data, size);
}

std::vector<std::byte> Md5Hash::Finish()
{
    std::vector<std::byte> hash(16);
    EVP_DigestFinal_ex(m_context->digest, reinterpret_cast<unsigned char*>(hash.data()), nullptr);
    return hash;
}

namespace {

bool IsWhiteSpace(char character)
{
    return character == ' ' || (character >= '\t' && character <= '\r');
}

std::string WithoutWhiteSpace(std::string_view text)
{
    std::string compact;
    compact.reserve(text.size());
    std::ranges::remove_copy_if(text, std::back_inserter(compact), IsWhiteSpace);
    return compact;
}

int HexDigitValue(char digit)
{
    if (digit >= '0' && digit <= '9')
        return digit - '0';
    const char lower = char(digit | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

bool IsBase64Digit(char character)
{
    const char lower = char(character | 0x20);
    return (lower >= 'a' && lower <= 'z') || (character >= '0' && character <= '9') || character == '+' ||
           character == '/';
}

} // namespace

std::string HexFromBytes(std::span<const std::byte> bytes)
{
    constexpr char digits[] = "0123456789abcdef";
    std::string text;
    text.reserve(bytes.size() * 2);
    for (const std::byte byte : bytes) {
        text += digits[unsigned(byte) >> 4];
        text += digits[unsigned(byte) & 15];
    }
    return text;
}

bool BytesFromHex(std::string_view text, std::vector<std::byte>& bytes)
{
    const std::string digits = WithoutWhiteSpace(text);
    if (digits.size() % 2 != 0)
        return false;
    std::vector<std::byte> decoded;
    decoded.reserve(digits.size() / 2);
    for (size_t i = 0; i < digits.size(); i += 2) {
        const int high = HexDigitValue(digits[i]);
        const int low = HexDigitValue(digits[i + 1]);
        if (high < 0 || low < 0)
            return false;
        decoded.push_back(std::byte(high * 16 + low));
    }
    bytes = std::move(decoded);
    return true;
}

bool BytesFromBase64(std::string_view text, std::vector<std::byte>& bytes)
{
    const std::string digits = WithoutWhiteSpace(text);
    const size_t padding = digits.ends_with("==") ? 2 : digits.ends_with('=') ? 1 : 0;
    const std::string_view payload(digits.data(), digits.size() - padding);
    if (digits.size() % 4 != 0 || !std::ranges::all_of(payload, IsBase64Digit))
        return false;
    std::vector<std::byte> decoded(digits.size() / 4 * 3);
    EVP_DecodeBlock(reinterpret_cast<unsigned char*>(decoded.data()),
                    reinterpret_cast<const unsigned char*>(digits.data()), int(digits.size()));
    decoded.erase(decoded.end() - ptrdiff_t(padding), decoded.end()); // the decoder counts the padding as zero bytes
    bytes = std::move(decoded);
    return true;
}
