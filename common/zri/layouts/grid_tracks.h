#pragma once
// The rows or the columns of a grid during one layout pass.

#include "common/zri/layouts/grid_layout.h"

namespace ZRILibrary {

struct GridTrack {
    LONG size = 0;
    int32_t stretch = 0;
    LONG min = 0; // 0: no limit. The limits bind only tracks that have no size from their items.
    LONG max = 0;
    LONG offset = 0; // from the container's edge
};

// What an item asks of the tracks that it spans.
struct TrackRequest {
    size_t first;
    size_t span;
    LONG length; // of the whole item, or unset_size
    LONG min;
    LONG max;
    int32_t stretch;
};

class GridTracks {
public:
    GridTracks(const GridDimension& settings, size_t expectedCount);

    bool is_beyond_limit(size_t index) const { return m_limit >= 0 && index >= size_t(m_limit); }
    void add(const TrackRequest& request);

    // Taken when all items are added. Sizes that are measured later do not count.
    struct Totals {
        int64_t length;
        int64_t stretch;
    };
    Totals totals() const;

    // Gives the last of the spanned tracks what is missing to `length`, and stops it from stretching.
    void fit_span(size_t first, size_t span, LONG length);
    // Shares out the container's spare room, and fixes the offsets.
    void finish(LONG containerLength, const Totals& totals);

    LONG offset(size_t index) const { return m_tracks[index].offset; }
    LONG sum_of_sizes(size_t first, size_t span) const;
    LONG length(size_t first, size_t span) const { return sum_of_sizes(first, span) + LONG(span - 1) * m_spacing; }

private:
    std::vector<GridTrack> m_tracks;
    int32_t m_limit;
    uint16_t m_spacing;
};

// Sizes the tracks that have no size yet by their stretch factors. Room that remains goes to the last track.
void distribute_tracks(std::span<GridTrack> tracks, LONG length, uint16_t spacing, int64_t stretchSum);

} // namespace ZRILibrary
