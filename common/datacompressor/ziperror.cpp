#include "common/datacompressor/ziperror.h"

#include "common/errorhandling/errortext.h"

#include <minizip/unzip.h>

#include <cerrno>

namespace DataCompressor {

HRESULT MapZipErrorCode(int code)
{
    switch (code) {
    case UNZ_OK:
        return S_OK;
    case UNZ_PARAMERROR:
        return E_INVALIDARG;
    case UNZ_BADZIPFILE:
        return ZIP_E_CORRUPTED;
    case UNZ_CRCERROR:
        return ZIP_E_CHECKSUM;
    default:
        return ZIP_E_INTERNAL;
    }
}

HRES MakeZipError(int code)
{
    const int systemError = errno;
    if (code == UNZ_OK)
        return S_OK;
    if (code != UNZ_ERRNO)
        return SetErrorInfoFromHResult(MapZipErrorCode(code));
    const std::wstring reason = L" Additional info: " + SystemMessage(Win32FromErrno(systemError));
    return SetErrorInfoFromHResultWithText(ZIP_E_INTERNAL, reason.c_str());
}

} // namespace DataCompressor
