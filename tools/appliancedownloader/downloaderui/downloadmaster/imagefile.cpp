#include "tools/appliancedownloader/downloaderui/downloadmaster/imagefile.h"

#include "common/errorhandling/errorhandling.h"
#include "tools/appliancedownloader/common/cryptohash.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/workingfolder.h"

#include <algorithm>

namespace {

// Larger writes take several times as long: the system clears and fills memory that has left the processor's cache.
constexpr DWORD BlockSize = 0x20000;

// A handle with a read position of its own, so that several threads can read at once.
class ImageReader : public FileHandle {
public:
    ImageReader(const std::wstring& path, uint64_t position)
        : FileHandle(CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING,
                                 FILE_ATTRIBUTE_NORMAL))
    {
        CheckFileCall(IsValid(), path);
        HRX hr = SetFilePointerEx(Get(), int64_t(position), nullptr, FILE_BEGIN);
    }
};

std::shared_ptr<FileHandle> OpenForWriting(const std::wstring& path, DWORD disposition)
{
    return std::make_shared<FileHandle>(CreateFileW(path.c_str(), GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                                                    disposition, FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT));
}

HRES SetSize(HANDLE file, uint64_t size)
{
    HRES result = SetFilePointerEx(file, int64_t(size), nullptr, FILE_BEGIN);
    if (result.Succeeded())
        result = SetEndOfFile(file);
    return result;
}

} // namespace

void ImageFile::Open(const std::wstring& path, uint64_t size, bool isDownloads, uint64_t fragmentRoom)
{
    RefuseLink(path);
    std::shared_ptr<FileHandle> file = OpenForWriting(path, OPEN_EXISTING);
    const bool isNew = !file->IsValid() && GetLastError() == ERROR_FILE_NOT_FOUND;
    if (isNew)
        file = OpenForWriting(path, CREATE_NEW);
    CheckFileCall(file->IsValid(), path);
    uint64_t oldSize = 0;
    HRES hr = GetFileSizeEx(file->Get(), &oldSize);
    const bool setsSize = hr.Succeeded() && oldSize != size && (isNew || isDownloads);
    if (hr.Succeeded())
        hr = setsSize ? SetSize(file->Get(), size) : HRES(CheckRoomToGrow(file->Get(), size, fragmentRoom));
    if (hr.Failed() && isNew)
        DeleteFileW(path.c_str());
    SetLastError(DWORD(HRESULT_CODE(hr.GetCode()))); // deleting may have changed it
    CheckFileCall(hr.Succeeded(), path);

    m_changed = isNew || setsSize;
    m_hasSize = setsSize || oldSize == size;
    m_path = path;
    m_size = size;
    m_watch.emplace(file->Get(), path);
    std::lock_guard lock(m_fileMutex);
    m_file = std::move(file);
}

void ImageFile::Close()
{
    m_watch.reset();
    std::lock_guard lock(m_fileMutex);
    m_file.reset();
}

bool ImageFile::IsBlankAt(uint64_t position) const
{
    uint64_t start[512] = {};
    HRX hr = ReadFile(ImageReader(m_path, position).Get(), start, sizeof(start), nullptr);
    return std::ranges::all_of(start, [](uint64_t word) { return word == 0; });
}

bool ImageFile::Holds(uint64_t position, uint64_t size, const std::wstring& digest,
                      const std::atomic<bool>& cancel) const
{
    return BytesToHexString(Crypto::ComputeHash(ImageReader(m_path, position).Get(), size, &cancel), true) == digest;
}

void ImageFile::Write(const std::wstring& fragmentPath, uint64_t position)
{
    const FileHandle fragment(
        CreateFileW(fragmentPath.c_str(), GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL));
    CheckFileCall(fragment.IsValid(), fragmentPath);
    const std::shared_ptr<FileHandle> image = GetFile();
    CheckPointerOrThrow(image.get());
    const auto block = std::make_unique_for_overwrite<std::byte[]>(BlockSize);

    std::lock_guard lock(m_writeMutex);
    HRX hr = SetFilePointerEx(image->Get(), int64_t(position), nullptr, FILE_BEGIN);
    if (!m_hasSize)
        hr = CheckRoomToGrow(image->Get(), m_size, 0); // other programs may have filled the disk since Open
    for (;;) {
        DWORD size = 0;
        hr = ReadFile(fragment.Get(), block.get(), BlockSize, &size);
        if (size == 0)
            break;
        if (position > m_size || size > m_size - position)
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
        position += size;
        DWORD written = 0;
        const BOOL done = m_watch->Write(block.get(), size, &written);
        if (written > 0) {
            m_changed = true;
            m_isFlushed = false;
        }
        hr = done;
    }
    if (!m_hasSize) {
        hr = SetSize(image->Get(), m_size);
        m_hasSize = true;
        m_watch.emplace(image->Get(), m_path); // the old watch would take the new size for a foreign change
    }
}

bool ImageFile::WasChangedByOthers()
{
    std::lock_guard lock(m_writeMutex);
    return m_watch->WasChangedByOthers();
}

bool ImageFile::WasTakenOver()
{
    std::lock_guard lock(m_writeMutex);
    return m_watch && m_watch->WasTakenOver();
}

void ImageFile::Flush()
{
    const std::shared_ptr<FileHandle> image = GetFile();
    if (image && !m_isFlushed.exchange(true))
        HRX hr = FlushFileBuffers(image->Get());
}

std::shared_ptr<FileHandle> ImageFile::GetFile()
{
    std::lock_guard lock(m_fileMutex);
    return m_file;
}
