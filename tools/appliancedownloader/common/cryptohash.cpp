#include "tools/appliancedownloader/common/cryptohash.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "platform/files.h"
#include "platform/text.h"

#include <algorithm>

std::wstring BytesToHexString(const std::vector<std::byte>& bytes, bool upperCase)
{
    std::wstring digits = WideFromUtf8(HexFromBytes(bytes));
    if (upperCase)
        std::ranges::transform(digits, digits.begin(), UpperInvariant);
    return digits;
}

namespace Crypto {

namespace {

// Small enough to stay in the processor's cache between reading and hashing.
constexpr uint64_t BlockSize = 0x20000;

[[noreturn]] void FailOutOfTurn(const wchar_t* operation, const wchar_t* reason)
{
    LOG(ERR, operation << L" failed: " << reason);
    ThrowHR(E_UNEXPECTED);
}

} // namespace

void cryptohash_t<CALG_MD5>::begin()
{
    TraceScope trace(DBG3, L"Crypto::cryptohash_t<32771>::begin");
    if (m_hash)
        FailOutOfTurn(L"Crypto::cryptohash_t<32771>::begin", L"Cryptographic provider already acquired!");
    m_digest.clear();
    m_hash.emplace();
}

void cryptohash_t<CALG_MD5>::update(const void* data, size_t length)
{
    TraceScope trace(DBG3, L"Crypto::cryptohash_t<32771>::update");
    if (!m_hash)
        FailOutOfTurn(L"Crypto::cryptohash_t<32771>::update", L"Cryptographic provider not acquired!");
    m_hash->Add(data, length);
}

void cryptohash_t<CALG_MD5>::finalize()
{
    TraceScope trace(DBG3, L"Crypto::cryptohash_t<32771>::finalize");
    if (!m_hash)
        FailOutOfTurn(L"Crypto::cryptohash_t<32771>::finalize", L"Cryptographic provider not acquired!");
    m_digest = m_hash->Finish();
    m_hash.reset();
}

std::vector<std::byte> ComputeFileHash(const std::wstring& path, const std::atomic<bool>* cancel)
{
    const FileHandle file(
        CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL));
    CheckFileCall(file.IsValid(), path);
    uint64_t size = 0;
    HRX hr = GetFileSizeEx(file.Get(), &size);
    return ComputeHash(file.Get(), size, cancel);
}

std::vector<std::byte> ComputeHash(HANDLE file, uint64_t size, const std::atomic<bool>* cancel)
{
    if (size == 0)
        return {};
    cryptohash_t<CALG_MD5> hash;
    hash.begin();
    const auto block = std::make_unique_for_overwrite<std::byte[]>(BlockSize);
    for (uint64_t total = 0; total < size;) {
        DWORD read = 0;
        HRX hr = ReadFile(file, block.get(), DWORD(std::min(BlockSize, size - total)), &read);
        if (read == 0 || (cancel && *cancel))
            return {};
        hash.update(block.get(), read);
        total += read;
    }
    hash.finalize();
    return hash.digest();
}

std::wstring CalculateFileHashString(const std::wstring& path, bool upperCase, const std::atomic<bool>* cancel)
{
    return BytesToHexString(ComputeFileHash(path, cancel), upperCase);
}

} // namespace Crypto
