#include "common/zri/controls/video/zrivideo.h"

#include "common/zri/app/window_relations.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

const ClassSlots<CZriVideo> slots{L"CZriVideo", make_slot<&CZriVideo::SetCurrentTime>(L"SetCurrentTime")};

} // namespace

zri::dialogs::ZriDialogWrapper& CZriVideoPlayer::full_screen()
{
    if (!m_fullScreen) {
        auto dialog = std::make_unique<zri::dialogs::ZriDialogWrapper>(weak_from_this(), L"");
        dialog->load(L"file://fullscreen_video.xml");
        m_fullScreen = std::move(dialog);
    }
    return *m_fullScreen;
}

ControlPtr CZriVideoPlayer::create_child_control(const std::wstring& type, const HVNodePtr& node)
{
    ControlPtr member;
    if (type == L"slider")
        member = m_slider.supply(type);
    else if (type == L"video")
        member = m_video.supply(type);
    else if (type == L"fullscreen_video")
        member = m_fullScreenWindow.supply(type);
    return member ? member : ZriControl::create_child_control(type, node);
}

void CZriVideoPlayer::update_popup_position()
{
    const ItemPtr popup = get_popup_item();
    if (popup && popup->window_control.get() == &m_fullScreenWindow.get())
        popup->set_rect(get_monitor_rect(get_hwnd(), false), true);
    else
        ZriControl::update_popup_position();
}

} // namespace ZRILibrary
