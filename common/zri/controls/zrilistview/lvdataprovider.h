#pragma once
// The data of a list view: each child of one node is a row, and each caption names the attribute that a column shows.
//
//     provider.SetCaptions(headers); // children with "attrname", "displayname", "hidden" and "showimg"
//     provider.SetDataNode(packages);
//     provider.Sort(1, false);
//     provider.RemoveNode(provider.GetDataNodeByRowIndex(0));
//
// A row is a position on the screen; a data index is a position in the data. The provider holds the nodes that it found
// at the last SetDataNode, so a row keeps its node even if other code changes the tree meanwhile. An empty node or an
// index out of range is no error: the result is empty, 0, -1 or false. Rows may be used from any thread, captions not.

#include "general/datalayer/hvnodeptr.h"

#include <mutex>

namespace ZRILibrary {

struct LVCaptionData {
    std::wstring attrName;
    std::wstring displayName;
    bool hidden = false;
    bool showImage = false; // the image's name is the row's attribute "<attrName>_imgname"
};

struct LVCellData {
    std::wstring text;
    std::wstring image;
    int32_t value = 0;
};

class IZriDataProvider {
public:
    virtual ~IZriDataProvider() = default;

    virtual HVNodePtr GetDataNode() const = 0;
    virtual int32_t GetRowCount() const = 0;
    virtual void SetColumnCount(int32_t count) = 0; // the cells of a row's first line
    virtual int32_t GetColumnCount() const = 0;
    virtual int32_t FindColumn(const std::wstring& attributeName) const = 0;
    virtual int32_t GetCaptionCount(bool visibleOnly) const = 0;
    virtual std::wstring GetCaptionText(int32_t column) const = 0;
    virtual LVCellData GetCellData(int32_t column, const HVNodePtr& node) const = 0;
    // Compares texts without regard to case; equal rows keep their order. Returns whether the order changed.
    virtual bool Sort(int32_t column, bool descending) = 0;
    virtual HVNodePtr GetDataNodeByRowIndex(int32_t row) const = 0;

    // None of these three sorts: the rows that remain keep their order, and a new row comes last among its siblings.
    // The first two return whether there is a data node.
    virtual bool AddNode(const HVNodePtr& node) = 0;
    virtual bool RemoveNode(const HVNodePtr& node) = 0;
    // The stored node of the same name takes over the attributes and the children. Returns false without one.
    virtual bool UpdateNode(const HVNodePtr& node) = 0;

    // Rows with the same content, whatever their names. HasEqualNode leaves out the rows of the node's own name.
    virtual bool HasEqualNode(const HVNodePtr& node) const = 0;
    virtual HVNodePtr FindEqualNode(const HVNodePtr& node) const = 0;
};

class CListViewDataProvider : public IZriDataProvider {
public:
    HVNodePtr GetDataNode() const override;
    int32_t GetRowCount() const override;
    void SetColumnCount(int32_t count) override;
    int32_t GetColumnCount() const override { return m_columnCount; }
    int32_t FindColumn(const std::wstring& attributeName) const override;
    int32_t GetCaptionCount(bool visibleOnly) const override;
    std::wstring GetCaptionText(int32_t column) const override { return GetCaptionData(column).displayName; }
    LVCellData GetCellData(int32_t column, const HVNodePtr& node) const override;
    bool Sort(int32_t column, bool descending) override;
    HVNodePtr GetDataNodeByRowIndex(int32_t row) const override;
    bool AddNode(const HVNodePtr& node) override;
    bool RemoveNode(const HVNodePtr& node) override;
    bool UpdateNode(const HVNodePtr& node) override;
    bool HasEqualNode(const HVNodePtr& node) const override;
    HVNodePtr FindEqualNode(const HVNodePtr& node) const override;

    virtual void SetCaptions(const HVNodePtr& captions);
    void HideCaption(int32_t column);
    LVCaptionData GetCaptionData(int32_t column) const;
    // The visible captions as they were loaded, as far as they have columns.
    const std::vector<LVCaptionData>& GetDefaultCaptions() const { return m_defaultCaptions; }

    void SetDataNode(const HVNodePtr& node);
    HVNodePtr GetDataNodeBySortRowIndex(int32_t dataIndex) const;

protected:
    using Lock = std::lock_guard<std::recursive_mutex>;
    using Order = std::vector<int32_t>; // data indices

    // These run under the lock, and only with a data node.
    virtual void AppendRows(const HVNodePtr& node) { m_nodes.push_back(node); } // for a child of the data node
    virtual HVNodePtr FindStoredNode(const std::wstring& name) const { return m_dataNode.GetChild(name); }
    virtual void RemoveStoredNode(const HVNodePtr& node);
    virtual std::wstring GetSortText(const HVNodePtr& node, int32_t column) const;
    // Returns the order of the rows, given all data indices in sorted order.
    virtual Order ArrangeRows(Order sorted) const { return sorted; }

    static std::wstring GetCellText(const HVNodePtr& node, const LVCaptionData& caption);
    static std::wstring GetCellImage(const HVNodePtr& node, const LVCaptionData& caption);

    mutable std::recursive_mutex m_lock;
    HVNodePtr m_dataNode;
    std::vector<HVNodePtr> m_nodes; // by data index
    Order m_rowOrder;

private:
    void ReadNodes();
    void UpdateRows();
    void CutDefaultCaptions();

    int32_t m_columnCount = 0;
    std::vector<LVCaptionData> m_visibleCaptions;
    std::vector<LVCaptionData> m_allCaptions;
    std::vector<LVCaptionData> m_defaultCaptions;
};

} // namespace ZRILibrary
