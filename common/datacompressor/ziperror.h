#pragma once
// Archive error codes, and the mapping from the zip library's result codes.

#include "common/errorhandling/results.h"

namespace DataCompressor {

constexpr HRESULT ZIP_E_OPEN = MakeResult(0x80040B10);
constexpr HRESULT ZIP_E_CORRUPTED = MakeResult(0x80040B11);
constexpr HRESULT ZIP_E_CHECKSUM = MakeResult(0x80040B12);
constexpr HRESULT ZIP_E_INTERNAL = MakeResult(0x80040B13);
constexpr HRESULT ZIP_E_NO_FOLDER = MakeResult(0x80040B14);
constexpr HRESULT ZIP_E_NO_FILE = MakeResult(0x80040B15);
constexpr HRESULT ZIP_E_NO_ENTRY = MakeResult(0x80040B16);
constexpr HRESULT ZIP_E_INVALID_PATH = MakeResult(0x80040B18);
constexpr HRESULT ZIP_E_DUPLICATE = MakeResult(0x80040B19);

HRESULT MapZipErrorCode(int code);

// Also attaches a description, which includes the system's reason if a system call failed. Reads errno, so call it
// directly after the library call.
HRES MakeZipError(int code);

} // namespace DataCompressor
