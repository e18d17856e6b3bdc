#pragma once
// Reads picture files. A PNG that is marked 192 dpi has two pixels for each logical pixel, in both directions.

#include <QImage>

#include <cstddef>
#include <span>

namespace QtLayer {

// Returns a null image when the file is damaged or of an unknown format.
QImage DecodePicture(std::span<const std::byte> file);

// Returns the size in logical pixels from the file's header alone; an empty size unless the file is a PNG.
QSize MeasurePng(std::span<const std::byte> file);

} // namespace QtLayer
