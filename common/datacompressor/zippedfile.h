#pragma once
// One entry of an archive that is being written. The archive must stay open until the entry is destroyed.

#include <cstdint>
#include <string>

namespace DataCompressor {

class ZippedFile {
public:
    // `archive` is the zip library's handle. Throws HRX.
    ZippedFile(void* archive, const std::wstring& name);
    ~ZippedFile(); // a failure is logged
    ZippedFile(const ZippedFile&) = delete;
    ZippedFile& operator=(const ZippedFile&) = delete;

    void Write(const void* data, uint32_t length); // throws HRX

private:
    void* m_archive;
};

} // namespace DataCompressor
