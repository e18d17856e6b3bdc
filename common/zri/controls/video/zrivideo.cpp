#include "common/zri/controls/video/zrivideo.h"

namespace ZRILibrary {

namespace {

const ClassSlots<CZriVideo> slots{L"CZriVideo", make_slot<&CZriVideo::SetCurrentTime>(L"SetCurrentTime")};

} // namespace

ControlPtr CZriVideoPlayer::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    ControlPtr member;
    if (type == L"slider")
        member = m_slider.supply(type);
    else if (type == L"video")
        member = m_video.supply(type);
    return member ? member : ZriControl::create_child_control(type, node);
}

} // namespace ZRILibrary
