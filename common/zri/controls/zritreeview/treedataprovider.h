#pragma once
// Presents a tree of data nodes as the items of a tree view.
//
// A node is shown with its attribute "displayname", or else its name, and with the picture that "imgname" names. Its
// type text, "root", "folder" or any other, selects the row template. Failures of the data layer are thrown as HRX.

#include "general/datalayer/hvnodeptr.h"

namespace ZRILibrary {

enum class TreeItemKind { Plain, Folder, Root };

struct TreeItemData {
    std::wstring displayName;
    std::wstring imageName;
    HVNodePtr node;
    TreeItemKind kind = TreeItemKind::Plain;
};

// An empty node, a wrong index and an unknown path are no errors: the result is then 0, false or empty.
class IZriTreeDataProvider {
public:
    virtual ~IZriTreeDataProvider() = default;

    virtual HVNodePtr GetDataNode() const = 0;
    virtual int32_t GetRowCount() const = 0; // with everything expanded
    virtual int32_t GetTopRowCount() const = 0;
    virtual int32_t GetChildCount(const HVNodePtr& node) const = 0;
    virtual TreeItemData GetTopItem(int32_t index) const = 0;
    virtual TreeItemData GetChildItem(const HVNodePtr& parent, int32_t index) const = 0;
    virtual TreeItemData MakeItem(const HVNodePtr& node) const = 0;

    virtual bool AddChildByPath(const std::wstring& path, const HVNodePtr& child) = 0;
    virtual bool AddChild(HVNodePtr parent, const HVNodePtr& child) = 0;
    virtual bool RemoveByPath(const std::wstring& path) = 0;
    virtual bool RemoveNode(const HVNodePtr& node) = 0;
    virtual bool UpdateByPath(const std::wstring& path, const HVNodePtr& source) = 0; // the attributes only

    // Both append a deep clone to the parent and return it. A copy gets a generated name. A move into the node's own
    // subtree is refused, and one to a parent that has a child of that name throws; neither changes anything.
    virtual HVNodePtr CopyNode(const HVNodePtr& node, const HVNodePtr& parent) = 0;
    virtual HVNodePtr MoveNode(const HVNodePtr& node, const HVNodePtr& parent) = 0;

    virtual HVNodePtr FindNodeByPath(const std::wstring& path) const = 0;
};

class TreeViewDataProvider : public IZriTreeDataProvider {
public:
    HVNodePtr GetDataNode() const override { return m_rootNode; }
    int32_t GetRowCount() const override;
    int32_t GetTopRowCount() const override;
    int32_t GetChildCount(const HVNodePtr& node) const override;
    TreeItemData GetTopItem(int32_t index) const override;
    TreeItemData GetChildItem(const HVNodePtr& parent, int32_t index) const override;
    TreeItemData MakeItem(const HVNodePtr& node) const override;

    bool AddChildByPath(const std::wstring& path, const HVNodePtr& child) override;
    bool AddChild(HVNodePtr parent, const HVNodePtr& child) override;
    bool RemoveByPath(const std::wstring& path) override;
    bool RemoveNode(const HVNodePtr& node) override;
    bool UpdateByPath(const std::wstring& path, const HVNodePtr& source) override;
    HVNodePtr CopyNode(const HVNodePtr& node, const HVNodePtr& parent) override;
    HVNodePtr MoveNode(const HVNodePtr& node, const HVNodePtr& parent) override;
    HVNodePtr FindNodeByPath(const std::wstring& path) const override;

    // With `show` the root is the only top row; without, its children are the top rows.
    void SetShowRoot(bool show) { m_showRoot = show; }
    void SetDataNode(const HVNodePtr& node) { m_rootNode = node; }

    static int32_t GetItemType(const HVNodePtr& node); // the attribute "item_type"
    static bool IsFolder(const HVNodePtr& node) { return GetItemKind(node) != TreeItemKind::Plain; }
    static std::wstring GetDisplayName(const HVNodePtr& node);
    static void SetDisplayName(HVNodePtr node, const std::wstring& text);
    static std::wstring GetImageName(const HVNodePtr& node);
    static TreeItemKind GetItemKind(const HVNodePtr& node);

private:
    HVNodePtr m_rootNode;
    bool m_showRoot = false;
};

// True for `top` itself and for every node below it.
bool lies_in_subtree(HVNodePtr node, const HVNodePtr& top);

} // namespace ZRILibrary
