#pragma once
// The widget behind a top-level window or popup: it shows the surfaces of the window and its children, and records what
// the user does. Its handlers never call a window procedure.

#include "platform/user/host.h"

#include <QRegion>
#include <QWidget>

namespace QtLayer {

class QtWindow final : public QWidget, public User::NativeWindow {
public:
    explicit QtWindow(HWND window);

    void Place(const RECT& place) override;
    RECT Place() const override;
    void Show(bool activate) override;
    void Hide() override;
    void Minimize() override;
    void Restore() override;
    void Raise() override;
    void Activate() override;
    void Demand() override;
    bool StartSystemMove() override;
    void SetTitle(const std::wstring& title) override;
    void SetOpacity(BYTE alpha) override;
    void PixelsChanged(const RECT& area) override;
    void ShowPixelsNow() override;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void ChooseKind();
    bool IsManaged() const;
    void KeepSize();
    void LetMouseThrough();

    const HWND m_window;
    RECT m_place{};    // as the layer requested it; Qt's may be larger
    QRegion m_changed; // shown with the next paint event
};

} // namespace QtLayer
