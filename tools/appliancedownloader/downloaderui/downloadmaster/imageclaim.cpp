#include "tools/appliancedownloader/downloaderui/downloadmaster/imageclaim.h"

#include "common/helpers/paths.h"

bool ImageClaim::IsHeld() const
{
    const auto agrees = [](uint64_t recorded, uint64_t found) { return recorded == 0 || recorded == found; };
    const ImageRecord record = m_package.GetImageRecord();
    return record.changed && FileExists(m_imagePath) && !IsLink(m_imagePath) &&
           agrees(record.creationTime, GetFileCreationTime(m_imagePath.c_str())) &&
           agrees(record.writeTime, GetFileWriteTime(m_imagePath.c_str()));
}

void ImageClaim::Take()
{
    m_package.SetImageRecord({.changed = true, .creationTime = GetFileCreationTime(m_imagePath.c_str())});
}

void ImageClaim::Release()
{
    m_package.SetImageRecord({.changed = false});
}

void ImageClaim::Seal()
{
    ImageRecord record = m_package.GetImageRecord();
    record.writeTime = GetFileWriteTime(m_imagePath.c_str());
    m_package.SetImageRecord(record);
}

HRES ImageClaim::DeleteImage()
{
    try {
        if (IsHeld())
            CheckFileCall(DeleteFileW(m_imagePath.c_str()), m_imagePath);
        return S_OK;
    } catch (const HRX& failure) {
        return failure;
    }
}
