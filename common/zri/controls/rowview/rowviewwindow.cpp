#include "common/zri/controls/rowview/rowviewwindow.h"

namespace ZRILibrary {

bool RowViewWindow::is_popup_visible() const
{
    return RowsWindow().is_popup_visible() || ZriControlWindow::is_popup_visible();
}

ItemPtr RowViewWindow::get_popup_item() const
{
    const ItemPtr popup = RowsWindow().get_popup_item();
    return popup ? popup : ZriControlWindow::get_popup_item();
}

void RowViewWindow::update_popup_position()
{
    if (RowsWindow().get_popup_item())
        RowsWindow().update_popup_position();
    else
        ZriControlWindow::update_popup_position();
}

void RowViewWindow::hide_popup(bool cancel)
{
    if (RowsWindow().get_popup_item())
        RowsWindow().hide_popup(cancel);
    else
        ZriControlWindow::hide_popup(cancel);
}

} // namespace ZRILibrary
