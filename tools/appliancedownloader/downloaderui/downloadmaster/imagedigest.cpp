#include "tools/appliancedownloader/downloaderui/downloadmaster/imagedigest.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "tools/appliancedownloader/common/cryptohash.h"

#include <algorithm>
#include <vector>

namespace {

constexpr size_t BlockSize = 0x40000; // stays in the processor's cache between reading and hashing

} // namespace

ImageDigest::~ImageDigest()
{
    Stop();
}

void ImageDigest::Start(const std::wstring& imagePath, uint64_t imageSize, std::multiset<uint64_t> missing)
{
    m_path = imagePath;
    m_size = imageSize;
    m_missing = std::move(missing);
    m_stop = false;
    m_thread = std::thread(&ImageDigest::Run, this);
}

void ImageDigest::OnWritten(uint64_t position)
{
    {
        std::lock_guard lock(m_mutex);
        const auto found = m_missing.find(position);
        if (found != m_missing.end())
            m_missing.erase(found);
    }
    m_changed.notify_all();
}

void ImageDigest::Stop()
{
    {
        std::lock_guard lock(m_mutex);
        m_stop = true;
    }
    m_changed.notify_all();
    if (m_thread.joinable())
        m_thread.join();
}

std::optional<std::wstring> ImageDigest::Wait()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return m_stop || m_digest || m_failure.Failed(); });
    if (m_stop)
        return std::nullopt;
    HRX hr = m_failure;
    return m_digest;
}

void ImageDigest::Run()
{
    try {
        std::optional<std::wstring> digest = HashImage();
        std::lock_guard lock(m_mutex);
        m_digest = std::move(digest);
        m_changed.notify_all();
    } catch (...) {
        const HRES error = ReportCurrentException();
        LogFailed(L"ImageDigest::Run", error);
        std::lock_guard lock(m_mutex);
        m_failure = error;
        m_changed.notify_all();
    }
}

std::optional<std::wstring> ImageDigest::HashImage()
{
    const FileHandle file(CreateFileW(m_path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING,
                                      FILE_ATTRIBUTE_NORMAL));
    CheckFileCall(file.IsValid(), m_path);
    Crypto::cryptohash_t<Crypto::CALG_MD5> hash;
    hash.begin();
    std::vector<std::byte> block(BlockSize);
    uint64_t position = 0;
    bool complete = true;

    while (complete && position < m_size) {
        uint64_t stable = 0;
        {
            std::unique_lock lock(m_mutex);
            m_changed.wait(lock, [&] { return m_stop || (stable = GetStableSize()) > position; });
            if (m_stop)
                return std::nullopt;
        }
        DWORD read = 0;
        HRX hr = ReadFile(file.Get(), block.data(), DWORD(std::min<uint64_t>(block.size(), stable - position)), &read);
        hash.update(block.data(), read);
        position += read;
        complete = read != 0;
    }
    hash.finalize();
    uint64_t sizeNow = 0;
    CheckFileCall(GetFileSizeByPath(m_path.c_str(), &sizeNow), m_path); // by path: an open file outlives its deletion
    return complete && m_size != 0 && sizeNow == m_size ? BytesToHexString(hash.digest(), true) : std::wstring();
}
