#pragma once
// The templates of a tree view's rows (see treeview.xml), and the row items that are made from them.
//
// A row template may hold "spacer", which grows with the level, "imgexpand", and "item" with "icon" and "celltext".

#include "common/zri/controls/rowview/templatesource.h"
#include "common/zri/controls/zritreeview/treerows.h"

#include <array>

namespace ZRILibrary {

// The getters return the template itself. Those of the rows throw HRX (E_INVALIDARG) when there is none.
class IZriTreeTemplateProvider {
public:
    virtual ~IZriTreeTemplateProvider() = default;

    virtual ItemPtr GetTemplateRootRowItem() const = 0;
    virtual ItemPtr GetTemplateFolderRowItem() const = 0;
    virtual ItemPtr GetTemplateSinlgeRowItem() const = 0;
    virtual ItemPtr GetCellEditTemplate() const = 0; // empty: rows cannot be edited
};

class TreeViewTemplateProvider final : public IZriTreeTemplateProvider, public ListViewTemplateSource {
public:
    ItemPtr GetTemplateRootRowItem() const override;
    ItemPtr GetTemplateFolderRowItem() const override;
    ItemPtr GetTemplateSinlgeRowItem() const override;
    ItemPtr GetCellEditTemplate() const override { return FindTemplate(L"celledit"); }

private:
    ItemPtr FindRowTemplate(const wchar_t* name, const wchar_t* operation) const;
};

// Makes row items and keeps their looks up to date.
class TreeRowFactory {
public:
    // The names of pictures are resolved in `imagesFolder`.
    void Load(const IZriTreeTemplateProvider& templates, std::wstring imagesFolder);

    // The room that the row needs, with its top at 0. Both throw HRX (E_INVALIDARG) before Load.
    RECT MeasureRow(const TreeRowData& row) const;
    ItemPtr CreateRowItem(const TreeRowData& row) const; // indented, but not filled

    void FillCells(const ItemPtr& rowItem, const TreeItemData& data) const;
    void UpdateRowExpandState(const ItemPtr& rowItem, const TreeRowData& row) const;
    const ItemPtr& SelectionLook() const { return m_selectionLook; } // of the current row; may be empty

private:
    const ItemPtr& Prototype(TreeItemKind kind) const;

    std::array<ItemPtr, 3> m_prototypes; // by TreeItemKind
    std::wstring m_imagesFolder;
    ItemPtr m_selectionLook;
};

} // namespace ZRILibrary
