#pragma once
// MD5 digests of files, in the text form of the download lists: 32 hexadecimal digits.

#include "platform/crypto.h"

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

std::wstring BytesToHexString(const std::vector<std::byte>& bytes, bool upperCase);

namespace Crypto {

constexpr uint32_t CALG_MD5 = 32771;

template <uint32_t Algorithm>
class cryptohash_t;

// Hashes data block by block: begin, update any number of times, finalize; then it may begin again. A call out of order
// throws E_UNEXPECTED.
template <>
class cryptohash_t<CALG_MD5> {
public:
    void begin();
    void update(const void* data, size_t length);
    void finalize();
    const std::vector<std::byte>& digest() const { return m_digest; } // empty until finalize

private:
    std::optional<Md5Hash> m_hash;
    std::vector<std::byte> m_digest;
};

// Empty for an empty file, for one that ends early, and when `cancel` was set meanwhile: an empty digest matches no
// list. Throws HRX when the file cannot be opened or read.
std::vector<std::byte> ComputeFileHash(const std::wstring& path, const std::atomic<bool>* cancel = nullptr);
std::wstring CalculateFileHashString(const std::wstring& path, bool upperCase,
                                     const std::atomic<bool>* cancel = nullptr);
// The same for the next `size` bytes of an open file.
std::vector<std::byte> ComputeHash(HANDLE file, uint64_t size, const std::atomic<bool>* cancel = nullptr);

} // namespace Crypto
