#include "common/zri/layouts/grid_tracks.h"

#include <cmath>

namespace ZRILibrary {
namespace {

// A track whose share would break one of its limits takes that limit.
void fix_at_limit(GridTrack& track, double share)
{
    if (track.size != 0)
        return;
    if (track.min > 0 && track.min > share)
        track.size = track.min;
    if (track.max > 0 && track.max < share)
        track.size = track.max;
}

void grow_last_track(GridTrack& track, double leftover)
{
    track.size = truncate_coordinate(track.size + leftover);
    if (track.max > 0)
        track.size = std::min(track.size, track.max);
    if (track.min > 0)
        track.size = std::max(track.size, track.min);
}

bool is_flexible(const GridTrack& track)
{
    return track.size <= 0;
}

// Moves one pixel of the remainder into the track, or out of it, if its limits allow that.
void take_from_remainder(GridTrack& track, LONG& remainder)
{
    const LONG step = remainder > 0 ? 1 : -1;
    const LONG size = track.size + step;
    if (step > 0 ? track.max <= 0 || size <= track.max : track.min <= 0 || size >= track.min) {
        track.size = size;
        remainder -= step;
    }
}

} // namespace

void distribute_tracks(std::span<GridTrack> tracks, LONG length, uint16_t spacing, int64_t stretchSum)
{
    if (tracks.empty())
        return;
    const auto count = double(tracks.size());
    double available = length - spacing * (count - 1);
    int64_t remainingStretch = stretchSum;
    for (GridTrack& track : tracks) {
        fix_at_limit(track, length * (track.stretch / (stretchSum >= 1 ? double(stretchSum) : count)));
        if (!is_flexible(track)) {
            available -= track.size;
            remainingStretch -= track.stretch;
        }
    }

    const auto shares = double(remainingStretch ? remainingStretch : std::ranges::count_if(tracks, is_flexible));
    const auto shareOf = [&](const GridTrack& track) {
        return truncate_coordinate(available * track.stretch / shares);
    };
    double leftover = available;
    for (const GridTrack& track : tracks)
        leftover -= is_flexible(track) ? shareOf(track) : 0;

    // A small leftover comes from rounding: it goes to the last flexible tracks, one pixel each.
    LONG remainder = std::abs(leftover) <= count ? LONG(leftover) : 0;
    for (auto track = tracks.rbegin(); track != tracks.rend(); ++track) {
        if (!is_flexible(*track))
            continue;
        track->size = shareOf(*track);
        if (remainder)
            take_from_remainder(*track, remainder);
    }
    if (leftover > count)
        grow_last_track(tracks.back(), leftover);
}

GridTracks::GridTracks(const GridDimension& settings, size_t expectedCount)
    : m_limit(settings.limit)
    , m_spacing(settings.spacing)
{
    m_tracks.reserve(expectedCount);
    for (const int32_t stretch : settings.stretch) {
        if (is_beyond_limit(m_tracks.size()))
            break;
        m_tracks.push_back({.stretch = stretch});
    }
}

void GridTracks::add(const TrackRequest& request)
{
    while (m_tracks.size() < request.first + request.span)
        m_tracks.push_back({.stretch = request.stretch});

    const auto span = LONG(request.span);
    const LONG wanted = request.length == unset_size ? 0 : request.length / span - (span - 1) * m_spacing;
    for (GridTrack& track : std::span(m_tracks).subspan(request.first, request.span))
        track.size = std::max(track.size, wanted);

    GridTrack& first = m_tracks[request.first];
    first.min = std::max(first.min, request.min);
    if (request.max > 0)
        first.max = first.max ? std::min(first.max, request.max) : request.max;
}

GridTracks::Totals GridTracks::totals() const
{
    Totals totals{.length = (std::ssize(m_tracks) - 1) * m_spacing, .stretch = 0};
    for (const GridTrack& track : m_tracks) {
        totals.length += track.size;
        totals.stretch += track.stretch;
    }
    return totals;
}

void GridTracks::fit_span(size_t first, size_t span, LONG length)
{
    GridTrack& last = m_tracks[first + span - 1];
    last.size = std::max(limit_coordinate(int64_t(length) - sum_of_sizes(first, span - 1)), last.min);
    if (last.max > 0)
        last.size = std::min(last.size, last.max);
    last.stretch = 0;
}

void GridTracks::finish(LONG containerLength, const Totals& totals)
{
    if (containerLength > totals.length && totals.stretch >= 0)
        distribute_tracks(m_tracks, containerLength, m_spacing, totals.stretch);
    int64_t offset = 0;
    for (GridTrack& track : m_tracks) {
        track.offset = limit_coordinate(offset);
        offset += track.size + m_spacing;
    }
}

LONG GridTracks::sum_of_sizes(size_t first, size_t span) const
{
    int64_t sum = 0;
    for (const GridTrack& track : std::span(m_tracks).subspan(first, span))
        sum += track.size;
    return limit_coordinate(sum);
}

} // namespace ZRILibrary
