#include "common/zri/controls/zrilistview/lvtemplates.h"

#include "common/zri/zritem.h"
#include "platform/text.h"

namespace ZRILibrary {

ItemPtr CLVTemplateProvider::Require(const wchar_t* operation, const std::wstring& name) const
{
    ItemPtr item = FindTemplate(name);
    if (!item)
        ThrowMissingTemplate(operation, name);
    return item;
}

int32_t CLVTemplateProvider::NumberInDocument(int32_t cell) const
{
    for (const int32_t skipped : m_skippedCells)
        cell += skipped <= cell ? 1 : 0;
    return cell;
}

ItemPtr CLVTemplateProvider::GetHeaderTemplateItem() const
{
    return Require(L"ListView::GetHeaderTemplateItem", L"setTemplate_Header");
}

ItemPtr CLVTemplateProvider::GetRowTemplateItem() const
{
    return Require(L"ListView::GetRowTemplateItem", FormatText(L"setTemplate_Row%dLine", m_layout.LineCount()));
}

ItemPtr CLVTemplateProvider::GetExpandedRowTemplateItem() const
{
    return Require(L"ListView::GetExpandedRowTemplateItem",
                   FormatText(L"setTemplate_Expanded_Row%dLine", m_layout.LineCount()));
}

ItemPtr CLVTemplateProvider::GetRowCellTemplateItem(int32_t cell) const
{
    const std::wstring ownName = FormatText(L"setTemplate_RowCellItem%d", NumberInDocument(cell));
    ItemPtr item = FindTemplate(ownName);
    if (const int32_t line = m_layout.LineOfCell(cell); !item && line >= 0)
        item = FindTemplate(FormatText(L"setTemplate_Row%dCellItem", line + 1));
    if (!item)
        ThrowMissingTemplate(L"ListView::GetRowCellTemplateItem", ownName);
    return item;
}

ListViewTemplateMetrics CLVTemplateProvider::GetTemplateMetrics() const
{
    ListViewTemplateMetrics metrics;
    LONG height = 0;
    for (int32_t cell = 0; cell < m_layout.CellCount(); ++cell) {
        const ItemPtr item = GetRowCellTemplateItem(cell);
        metrics.cellWidths.push_back(item->get_layout_width());
        height = std::max(height, item->get_layout_height());
    }
    if (height > 0)
        metrics.lineHeight = height;
    return metrics;
}

} // namespace ZRILibrary
