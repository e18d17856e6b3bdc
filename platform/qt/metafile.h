#pragma once
// Pictures that are stored as drawing commands: EMF and WMF files.
//
// A file is read once, into steps whose colours, places and clip paths are final. Drawing repeats the steps at the
// painter's resolution, so the picture is sharp at every size. Records that ordinary drawings do not use are skipped.
//
//     metafilerecord.h                   a record's numbers, with bounds checks
//     metafilecanvas.h                   the device that records draw on: its state and objects; it makes the steps
//     emfrecords.cpp, wmfrecords.cpp     what each record does on the canvas

#include <QPainter>
#include <QPainterPath>

#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <vector>

namespace QtLayer {

struct Metafile {
    using Clip = std::vector<QPainterPath>; // drawing is limited to what lies in all of them

    struct Step {
        std::shared_ptr<const Clip> clip;    // null: not limited
        std::function<void(QPainter&)> draw; // leaves the painter as it was
    };

    // Stretches the picture into the target, with the painter's opacity. Nothing is drawn outside.
    void Draw(QPainter& painter, const QRectF& target) const;

    QSize size;  // logical pixels, at 96 to the inch
    QRectF area; // where the picture lies in the coordinates of the steps
    std::vector<Step> steps;
};

// Returns null when the file is damaged, draws nothing or is no metafile.
std::shared_ptr<const Metafile> ReadMetafile(std::span<const std::byte> file);

} // namespace QtLayer
