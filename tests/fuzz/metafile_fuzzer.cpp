// Reads invented EMF and WMF pictures and draws them, smaller and larger than they are.

#include "platform/environment.h"
#include "platform/qt/metafile.h"
#include "platform/qt/surface.h"

#include <span>

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    SetEnvironmentVariableW(L"QT_LOGGING_RULES", L"*=false"); // it would warn of each damaged bitmap
    QtLayer::EnsureQtApplication();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    const auto picture = QtLayer::ReadMetafile(std::as_bytes(std::span(data, size)));
    if (!picture)
        return 0;
    QImage target(80, 60, QImage::Format_ARGB32_Premultiplied);
    target.fill(Qt::white);
    QPainter painter(&target);
    picture->Draw(painter, {1, 1, 7, 5});
    painter.setOpacity(0.5);
    painter.rotate(10);
    picture->Draw(painter, {-20, -10, 300, 200});
    return 0;
}
