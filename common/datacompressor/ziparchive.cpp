#include "common/datacompressor/ziparchive.h"

#include "common/datacompressor/canonicalpath.h"
#include "common/datacompressor/ziperror.h"
#include "common/datacompressor/zippedfile.h"
#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "platform/text.h"

#include <minizip/unzip.h>
#include <minizip/zip.h>

#include <algorithm>
#include <string>

namespace DataCompressor {

namespace {

constexpr uint32_t BlockSize = 0x40000;
constexpr size_t MaxNameLength = 260; // longer names are truncated
constexpr int IgnoreCase = 2;
constexpr uint64_t DiskBlockSize = 4096;
constexpr uint64_t SizeOfZip64Entry = 0xFFFFFFFF; // the library reports this marker in place of the real size

void TakeRoom(uint64_t& room, uint64_t size)
{
    if (size > room)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_FILE_TOO_LARGE));
    room -= size;
}

void CheckZip(int code, const wchar_t* operation)
{
    const HRES result = MakeZipError(code);
    if (result.Failed())
        LOG(ERR, operation << L" failed due to " << result);
    result.ThrowIfFailed();
}

// An entry named "..\x" or "\x" must not leave the folder that the user has chosen.
PathString TargetInside(const PathString& folder, const PathString& name)
{
    std::wstring root = CombineCanonicalPath(folder.Text(), L"");
    EnsureTrailingBackslash(root);
    const std::wstring target = CombineCanonicalPath(root, name.Text());
    if (!target.starts_with(root))
        ThrowHR(ZIP_E_INVALID_PATH);
    return PathString(target, PathString::Form::Entry);
}

// Archives use slashes as separators.
std::wstring NameInArchive(const PathString& entry)
{
    std::wstring name = entry.Text();
    std::ranges::replace(name, L'\\', L'/');
    return name;
}

} // namespace

// Opens the archive for reading, and closes it at the end of the scope.
class ZipArchive::ReadScope {
public:
    explicit ReadScope(ZipArchive& archive) : m_archive(archive) { m_archive.SwitchMode(Mode::Read); }
    ~ReadScope() { m_archive.CloseArchive(); }
    ReadScope(const ReadScope&) = delete;
    ReadScope& operator=(const ReadScope&) = delete;

private:
    ZipArchive& m_archive;
};

ZipArchive::ZipArchive(const wchar_t* path) : m_path(path)
{
    if (!m_path.Exists())
        return;
    const ReadScope reading(*this);
    ForEachEntry([this](const Entry& entry) { m_names.insert(entry.name); });
}

ZipArchive::~ZipArchive()
{
    CloseArchive();
}

HRESULT ZipArchive::ExtractAll(const wchar_t* folder, bool overwrite, uint64_t maximumSize)
{
    return Extract(nullptr, folder, overwrite, maximumSize);
}

HRESULT ZipArchive::ExtractEntry(const wchar_t* name, const wchar_t* folder, bool overwrite, uint64_t maximumSize)
{
    const PathString entry(name, PathString::Form::Entry);
    return m_names.contains(entry) ? Extract(&entry, folder, overwrite, maximumSize) : ZIP_E_NO_ENTRY;
}

// Without a name, extracts all entries.
HRESULT ZipArchive::Extract(const PathString* name, const wchar_t* folder, bool overwrite, uint64_t maximumSize)
{
    CheckPointerOrThrow(folder);
    try {
        if (!m_path.Exists())
            return S_FALSE;
        const PathString destination(folder, PathString::Form::Folder);
        if (!FolderExists(destination.Text(), false))
            ThrowHR(ZIP_E_NO_FOLDER);

        const ReadScope reading(*this);
        uint64_t room = maximumSize;
        ForEachEntry([&](const Entry& entry) {
            if (name && !(entry.name == *name))
                return;
            TakeRoom(room,
                     DiskBlockSize * (1 + std::ranges::count(entry.name.Text(), L'\\'))); // the file and its folders
            ExtractCurrentEntry(entry, TargetInside(destination, entry.name), overwrite, room);
        });
        return S_OK;
    } catch (...) {
        LogCurrentException(L"DataCompressor::ZipArchive::ExtractAll");
        return ReportCurrentException();
    }
}

void ZipArchive::OpenEntry(const wchar_t* name)
{
    const PathString entry(name, PathString::Form::Entry);
    if (m_mode == Mode::Read && m_currentEntry == entry)
        return;
    if (!m_names.contains(entry))
        ThrowHR(ZIP_E_NO_ENTRY);
    CloseCurrentEntry();
    SwitchMode(Mode::Read);
    if (unzLocateFile(m_handle, Utf8FromWide(NameInArchive(entry)).c_str(), IgnoreCase) != UNZ_OK)
        ThrowHR(ZIP_E_NO_FILE);
    if (unzOpenCurrentFile(m_handle) != UNZ_OK)
        ThrowHR(ZIP_E_OPEN);
    m_currentEntry = entry;
}

int32_t ZipArchive::Read(void* buffer, uint32_t length)
{
    if (m_mode != Mode::Read)
        ThrowHR(ZIP_E_INVALID_PATH);
    const int read = unzReadCurrentFile(m_handle, buffer, length);
    if (read < 0)
        ThrowHR(ZIP_E_INTERNAL);
    return read;
}

void ZipArchive::CreateEntry(const wchar_t* name)
{
    const PathString entry(name, PathString::Form::Entry);
    if (m_mode == Mode::Write && m_currentEntry == entry)
        return;
    if (m_names.contains(entry))
        ThrowHR(ZIP_E_DUPLICATE);
    CloseCurrentEntry();
    SwitchMode(Mode::Write);
    m_writer = std::make_unique<ZippedFile>(m_handle, NameInArchive(entry));
    m_currentEntry = entry;
}

void ZipArchive::Write(const void* data, uint32_t length)
{
    if (!m_writer)
        ThrowHR(ZIP_E_INVALID_PATH);
    m_writer->Write(data, length);
}

void ZipArchive::SwitchMode(Mode mode)
{
    if (mode == m_mode)
        return;
    CloseArchive();
    const std::string path = LocalPath(m_path.Text());
    m_handle = mode == Mode::Read
                   ? unzOpen64(path.c_str())
                   : zipOpen64(path.c_str(), m_path.Exists() ? APPEND_STATUS_ADDINZIP : APPEND_STATUS_CREATE);
    if (!m_handle) {
        const HRES failure = SetErrorInfoFromHResult(ZIP_E_OPEN);
        LOG(ERR, L"Archive " << m_path.Text() << L" open in mode " << mode << L" failed due to " << failure);
        failure.ThrowIfFailed();
    }
    m_mode = mode;
    LOG(DBG, L"Archive " << m_path.Text() << L" opened in mode " << mode);
}

void ZipArchive::CloseArchive()
{
    if (m_mode == Mode::Closed)
        return;
    CloseCurrentEntry();
    const HRES result = MakeZipError(m_mode == Mode::Read ? unzClose(m_handle) : zipClose(m_handle, nullptr));
    if (result.Failed())
        LOG(ERR, L"Archive " << m_path.Text() << L" close in mode " << m_mode << L" failed due to " << result);
    m_handle = nullptr;
    m_mode = Mode::Closed;
}

void ZipArchive::CloseCurrentEntry()
{
    m_writer.reset();
    if (m_mode == Mode::Read && !m_currentEntry.IsEmpty())
        if (const int code = unzCloseCurrentFile(m_handle); code != UNZ_OK)
            LOG(ERR, L"Filed close current file with error code: " << code);
    m_currentEntry.Clear();
}

void ZipArchive::ForEachEntry(const std::function<void(const Entry&)>& visit)
{
    const auto isThere = [](int code) {
        if (code == UNZ_END_OF_LIST_OF_FILE)
            return false;
        HRX hr = MakeZipError(code);
        return true;
    };
    for (bool there = isThere(unzGoToFirstFile(m_handle)); there; there = isThere(unzGoToNextFile(m_handle))) {
        unz_file_info64 info{};
        char name[MaxNameLength + 1] = {};
        HRX hr = MakeZipError(unzGetCurrentFileInfo64(m_handle, &info, name, MaxNameLength, nullptr, 0, nullptr, 0));
        visit({PathString(WideFromUtf8(name), PathString::Form::Entry), info.uncompressed_size, uint32_t(info.crc)});
    }
}

void ZipArchive::ExtractCurrentEntry(const Entry& entry, const PathString& target, bool overwrite, uint64_t& room)
{
    if (target.Text().ends_with(L'\\')) {
        CreateFolderRecursive(target.Text());
        return;
    }
    if (!target.Exists())
        CreateFolderRecursive(GetFolderOfPath(target.Text()));
    else if (!overwrite)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_FILE_EXISTS));

    const FileHandle file(CreateFileW(target.Text().c_str(), GENERIC_WRITE, 0, CREATE_ALWAYS,
                                      FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT));
    CheckFileCall(file.IsValid(), target.Text());
    CheckZip(unzOpenCurrentFile(m_handle), L"Opening current file for reading");
    CopyCurrentEntry(entry, file.Get(), room);
    CheckZip(unzCloseCurrentFile(m_handle), L"Closing current file");
}

void ZipArchive::CopyCurrentEntry(const Entry& entry, HANDLE target, uint64_t& room)
{
    const auto block = std::make_unique_for_overwrite<std::byte[]>(BlockSize);
    uint64_t copied = 0;
    uLong checksum = 0;
    while (const int read = unzReadCurrentFile(m_handle, block.get(), BlockSize)) {
        if (read < 0)
            CheckZip(read, L"Reading current file");
        TakeRoom(room, uint64_t(read));
        DWORD written = 0;
        HRX hr = WriteFile(target, block.get(), DWORD(read), &written);
        copied += uint64_t(read);
        checksum = crc32(checksum, reinterpret_cast<const Bytef*>(block.get()), uInt(read));
    }
    if (copied != entry.size && entry.size != SizeOfZip64Entry)
        CheckZip(UNZ_BADZIPFILE, L"Reading current file");
    if (checksum != entry.checksum) // the library checks it only for an entry whose size it knows
        CheckZip(UNZ_CRCERROR, L"Reading current file");
}

} // namespace DataCompressor
