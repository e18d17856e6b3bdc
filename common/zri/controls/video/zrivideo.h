#pragma once
// The tags "video" and "videoplayer". Each shows and lays out the items of its layout, as a "zri_control" does, and the
// player supplies the controls for its parts.
//
// They play nothing: the program has no video decoder. No file is opened, and the full-screen view is black.

#include "common/zri/controlcore/dialog_wrapper.h"
#include "common/zri/controls/member_control.h"
#include "common/zri/controls/zrislider.h"
#include "common/zri/windows/popups.h"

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

    // The popup that covers the player's monitor, until Hide or Escape. Connect signals to its slots "Show" and "Hide".
    // Throws HRX when its layout does not load.
    zri::dialogs::ZriDialogWrapper& full_screen();

    ControlPtr clone() override { return clone_as<CZriVideoPlayer>(); }
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;
    void update_popup_position() override;

private:
    MemberControl<CZriVideo> m_video;
    MemberControl<CZriSlider> m_slider;
    MemberControl<ZriPopupWindowControl> m_fullScreenWindow;
    std::unique_ptr<zri::dialogs::ZriDialogWrapper> m_fullScreen; // created when it is first asked for
    SignalObject m_signalObject{this, L"CZriVideoPlayer"};
};

} // namespace ZRILibrary
