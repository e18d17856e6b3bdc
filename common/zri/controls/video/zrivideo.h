#pragma once
// The tags "video" and "videoplayer". Each shows and lays out the items of its layout, as a "zri_control" does, and the
// player supplies the controls for its parts.
//
// They play nothing: the program has no video decoder. No file is opened, and there is no full-screen view.

#include "common/zri/controls/member_control.h"
#include "common/zri/controls/zrislider.h"

namespace ZRILibrary {

class CZriVideo : public ZriControl {
public:
    // The slot for the "int_value_changed" of a seek bar. It has no effect.
    void SetCurrentTime(int32_t) {}

    ControlPtr clone() override { return clone_as<CZriVideo>(); }

private:
    SignalObject m_signalObject{this, L"CZriVideo"};
};

// Its parts are the items of exactly the types "video" and "slider".
class CZriVideoPlayer : public ZriControl {
public:
    CZriVideo& video() const { return m_video.get(); }
    CZriSlider& slider() const { return m_slider.get(); }

    ControlPtr clone() override { return clone_as<CZriVideoPlayer>(); }
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

private:
    MemberControl<CZriVideo> m_video;
    MemberControl<CZriSlider> m_slider;
    SignalObject m_signalObject{this, L"CZriVideoPlayer"};
};

} // namespace ZRILibrary
