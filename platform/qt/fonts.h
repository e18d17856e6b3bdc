#pragma once
// Fonts: the caller's description, and the installed face that is used for it.

#include "platform/qt/gdiobjects.h"

#include <QFont>
#include <QFontMetricsF>
#include <QHash>

#include <mutex>
#include <optional>

namespace QtLayer {

// Created once for each font and then read-only. The face is looked up when text is first measured or drawn.
class FontObject final : public DrawingObject {
public:
    explicit FontObject(const LOGFONTW& description) : m_description(description) {}

    const LOGFONTW& Description() const { return m_description; }

    struct Face {
        QFont font;
        QFontMetricsF metrics;
        int ascent;      // from the top of a line to the baseline
        int lineHeight;  // without the space between lines
        int leading;     // the space between lines
        double tabWidth; // of eight average characters
        mutable QHash<QString, double> knownWidths = {};

        // Remembers the widths of short texts: every layout pass measures the same ones, and shaping them is slow.
        double WidthOf(const QString& text) const;
    };
    const Face& GetFace() const;

private:
    LOGFONTW m_description;
    mutable std::once_flag m_once;
    mutable std::optional<Face> m_face;
};

// The font of messages and dialogs.
LOGFONTW MessageFont();

} // namespace QtLayer
