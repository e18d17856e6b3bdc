#pragma once
// The window of a list or tree view. Its rows lie in a window of their own, which no item hosts. Without this class,
// nothing outside the view would find or close a popup that was opened from a row.

#include "common/zri/zri_window_control.h"

namespace ZRILibrary {

class RowViewWindow : public ZriControlWindow {
public:
    bool is_popup_visible() const override;
    ItemPtr get_popup_item() const override;
    void update_popup_position() override;
    void hide_popup(bool cancel) override;

protected:
    using ZriControlWindow::ZriControlWindow;

private:
    virtual ZriControlBase& RowsWindow() const = 0;
};

} // namespace ZRILibrary
