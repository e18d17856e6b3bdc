#pragma once
// The property "orientation" of scroll bars and other controls that have a direction.

#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

constexpr uint32_t OrientationHorizontal = 1;
constexpr uint32_t OrientationVertical = 2;

inline bool read_orientation(std::wstring_view text, uint32_t& value)
{
    static constexpr FlagName names[] = {{L"horizontal", OrientationHorizontal}, {L"vertical", OrientationVertical}};
    return ParseFlagSet(text, names, &value);
}

// `props` may be empty.
inline uint32_t get_orientation(const HVNodePtr& props, uint32_t orientation = OrientationVertical)
{
    read_flags_attribute(props, L"orientation", read_orientation, orientation);
    return orientation;
}

} // namespace ZRILibrary
