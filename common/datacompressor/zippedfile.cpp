#include "common/datacompressor/zippedfile.h"

#include "common/datacompressor/ziperror.h"
#include "common/errorhandling/errorhandling.h"
#include "platform/text.h"

#include <minizip/zip.h>

#include <ctime>

namespace DataCompressor {

namespace {

constexpr uLong MadeByVersion = 36;
constexpr uLong NameInUtf8 = 0x800;

zip_fileinfo CurrentTime()
{
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    zip_fileinfo info{};
    info.tmz_date.tm_sec = uInt(local.tm_sec);
    info.tmz_date.tm_min = uInt(local.tm_min);
    info.tmz_date.tm_hour = uInt(local.tm_hour);
    info.tmz_date.tm_mday = uInt(local.tm_mday);
    info.tmz_date.tm_mon = uInt(local.tm_mon);
    info.tmz_date.tm_year = uInt(local.tm_year + 1900);
    return info;
}

} // namespace

ZippedFile::ZippedFile(void* archive, const std::wstring& name) : m_archive(archive)
{
    const zip_fileinfo info = CurrentTime();
    const HRES result =
        MakeZipError(zipOpenNewFileInZip4_64(m_archive, Utf8FromWide(name).c_str(), &info, nullptr, 0, nullptr, 0,
                                             nullptr, Z_DEFLATED, Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL,
                                             Z_DEFAULT_STRATEGY, nullptr, 0, MadeByVersion, NameInUtf8, 1));
    if (result.Failed())
        LOG(ERR, L"Open file " << name << L" failed due to " << result);
    result.ThrowIfFailed();
}

ZippedFile::~ZippedFile()
{
    const HRES result = MakeZipError(zipCloseFileInZip(m_archive));
    if (result.Failed())
        LOG(ERR, L"Failed to close zipped file" << result);
}

void ZippedFile::Write(const void* data, uint32_t length)
{
    HRX hr = MakeZipError(zipWriteInFileInZip(m_archive, data, length));
}

} // namespace DataCompressor
