#pragma once
// Finds the templates of a list view's header, rows and cells by their names (see listview.xml).

#include "common/zri/controls/rowview/templatesource.h"
#include "common/zri/controls/zrilistview/lvlayout.h"

#include <set>

namespace ZRILibrary {

// The getters return the template itself, which the caller copies. They throw HRX (E_INVALIDARG) when it is missing.
class ILVTemplateProvider {
public:
    virtual ~ILVTemplateProvider() = default;

    virtual void SetLayout(const ListViewLayout& layout) = 0;
    virtual ItemPtr GetHeaderTemplateItem() const = 0;
    virtual ItemPtr GetRowTemplateItem() const = 0;
    virtual ItemPtr GetRowCellTemplateItem(int32_t cell) const = 0; // the cell's own, else that of its line
    virtual ItemPtr GetExpandedRowTemplateItem() const = 0;
    virtual ListViewTemplateMetrics GetTemplateMetrics() const = 0;
};

class CLVTemplateProvider final : public ILVTemplateProvider, public ListViewTemplateSource {
public:
    void SetLayout(const ListViewLayout& layout) override { m_layout = layout; }
    ItemPtr GetHeaderTemplateItem() const override;
    ItemPtr GetRowTemplateItem() const override;
    ItemPtr GetRowCellTemplateItem(int32_t cell) const override;
    ItemPtr GetExpandedRowTemplateItem() const override;
    ListViewTemplateMetrics GetTemplateMetrics() const override;

    // For a column that is hidden: the cells after it get lower numbers, but keep their own templates.
    void SkipCell(int32_t cell) { m_skippedCells.insert(NumberInDocument(cell)); }

private:
    ItemPtr Require(const wchar_t* operation, const std::wstring& name) const;
    int32_t NumberInDocument(int32_t cell) const;

    ListViewLayout m_layout;
    std::set<int32_t> m_skippedCells;
};

} // namespace ZRILibrary
