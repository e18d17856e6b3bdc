#include "common/zri/controls/rowview/statusbar.h"

#include "common/zri/items/item_list.h"
#include "common/zri/zri_async.h"
#include "common/zri/zri_loader.h"

namespace ZRILibrary {

bool ListViewStatusBarCtrl::Load(const ZriLoadContext& context, const std::wstring& layout)
{
    set_load_context(context);
    set_items(nullptr);
    make_loader()->load_external_item(get_items(), layout, {}, true);
    return on_init();
}

bool ListViewStatusBarCtrl::SetItemCount(int32_t count)
{
    SetText(L"itemcount", std::to_wstring(count));
    return true;
}

void ListViewStatusBarCtrl::CountItemsLater(std::function<int32_t()> count)
{
    if (std::exchange(m_countItems, std::move(count)))
        return;
    auto show = [weakBar = weak_from_this()] {
        const auto bar = std::static_pointer_cast<ListViewStatusBarCtrl>(weakBar.lock());
        if (bar && bar->m_countItems)
            bar->SetItemCount(std::exchange(bar->m_countItems, nullptr)());
    };
    AsyncTask(OnUiThread, 0, std::move(show)).start();
}

bool ListViewStatusBarCtrl::on_free()
{
    m_countItems = nullptr;
    return ZriControlWindow::on_free();
}

void ListViewStatusBarCtrl::SetStatusText(const std::wstring& text)
{
    SetText(L"statustext", text);
}

void ListViewStatusBarCtrl::Reset()
{
    SetText(L"statustext", {});
    SetText(L"itemcount", {});
}

LONG ListViewStatusBarCtrl::ContentHeight() const
{
    return rect_height(get_items()->get_content_rect());
}

void ListViewStatusBarCtrl::SetText(std::wstring_view itemName, const std::wstring& text)
{
    if (const ItemPtr item = get_items()->find_item(itemName)) {
        set_item_text(item, text);
        update_layout(true);
        invalidate();
    }
}

} // namespace ZRILibrary
