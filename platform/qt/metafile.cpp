#include "platform/qt/metafile.h"

#include "platform/qt/metafilecanvas.h"

namespace QtLayer {

void Metafile::Draw(QPainter& painter, const QRectF& target) const
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setClipRect(target, Qt::IntersectClip);
    painter.translate(target.topLeft());
    painter.scale(target.width() / area.width(), target.height() / area.height());
    painter.translate(-area.topLeft());
    painter.save();
    const Clip* clip = nullptr;
    for (const Step& step : steps) {
        if (step.clip.get() != clip) {
            clip = step.clip.get();
            painter.restore();
            painter.save();
            for (const QPainterPath& path : clip ? *clip : Clip())
                painter.setClipPath(path, Qt::IntersectClip);
        }
        step.draw(painter);
    }
    painter.restore();
    painter.restore();
}

std::shared_ptr<const Metafile> ReadMetafile(std::span<const std::byte> file)
{
    try {
        MetafileCanvas canvas;
        if (!PlayEmfRecords(file, canvas) && !PlayWmfRecords(file, canvas))
            return nullptr;
        if (canvas.picture.size.isEmpty() || canvas.picture.steps.empty())
            return nullptr;
        return std::make_shared<const Metafile>(std::move(canvas.picture));
    } catch (const DamagedMetafile&) {
        return nullptr;
    }
}

} // namespace QtLayer
