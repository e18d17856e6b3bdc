#include "tools/appliancedownloader/downloaderui/downloadmaster/imagefile.h"

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/common/cryptohash.h"

#include <algorithm>

namespace {

// Larger writes take several times as long: the system clears and fills memory that has left the processor's cache.
constexpr DWORD BlockSize = 0x20000;

} // namespace

bool ImageFile::Open(const std::wstring& path, uint64_t size)
{
    uint64_t oldSize = 0;
    const bool wasThere = GetFileSizeByPath(path.c_str(), &oldSize) && oldSize == size;

    auto file = std::make_shared<FileHandle>(CreateFileW(
        path.c_str(), GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL));
    const HRES opened = file->IsValid();
    if (opened.Failed())
        HRX hr = SetErrorInfoFromHResultWithText(opened.GetCode(), (L": " + DisplayPath(path)).c_str());
    HRX hr = SetFilePointerEx(file->Get(), int64_t(size), nullptr, FILE_BEGIN);
    hr = SetEndOfFile(file->Get());

    m_path = path;
    std::lock_guard lock(m_fileMutex);
    m_file = std::move(file);
    m_size = size;
    return wasThere;
}

void ImageFile::Close()
{
    std::lock_guard lock(m_fileMutex);
    m_file.reset();
}

bool ImageFile::Holds(uint64_t position, uint64_t size, const std::wstring& digest,
                      const std::atomic<bool>& cancel) const
{
    const FileHandle file(CreateFileW(m_path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING,
                                      FILE_ATTRIBUTE_NORMAL));
    HRX hr = file.IsValid();
    const auto seek = [&] { hr = SetFilePointerEx(file.Get(), int64_t(position), nullptr, FILE_BEGIN); };
    seek();
    uint64_t start[512] = {};
    hr = ReadFile(file.Get(), start, sizeof(start), nullptr);
    if (std::ranges::all_of(start, [](uint64_t word) { return word == 0; }))
        return false; // most likely never written: not worth reading on
    seek();
    return BytesToHexString(Crypto::ComputeHash(file.Get(), size, &cancel), true) == digest;
}

void ImageFile::Write(const std::wstring& fragmentPath, uint64_t position)
{
    const FileHandle fragment(
        CreateFileW(fragmentPath.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL));
    HRX hr = fragment.IsValid();
    const std::shared_ptr<FileHandle> image = GetFile();
    CheckPointerOrThrow(image.get());
    const auto block = std::make_unique_for_overwrite<std::byte[]>(BlockSize);

    std::lock_guard lock(m_writeMutex);
    hr = SetFilePointerEx(image->Get(), int64_t(position), nullptr, FILE_BEGIN);
    for (;;) {
        DWORD size = 0;
        hr = ReadFile(fragment.Get(), block.get(), BlockSize, &size);
        if (size == 0)
            return;
        if (position > m_size || size > m_size - position)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
        position += size;
        DWORD written = 0;
        hr = WriteFile(image->Get(), block.get(), size, &written);
    }
}

void ImageFile::Flush()
{
    if (const std::shared_ptr<FileHandle> image = GetFile())
        HRX hr = FlushFileBuffers(image->Get());
}

std::shared_ptr<FileHandle> ImageFile::GetFile()
{
    std::lock_guard lock(m_fileMutex);
    return m_file;
}
