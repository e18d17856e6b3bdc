#pragma once
// Selects the nodes of a retrieval or deletion. For a retrieval it is also the context from which the caller gets the
// remaining nodes.

#include "general/datalayer/memorystorage.h"

#include <deque>

// Internal to the data layer, so its methods may throw.
class IHVNodeFilter : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{4F5F4FD8-2195-4BC3-BFD8-7887FC2119F1}"_guid;

    virtual void SelectNodes(CMemoryStorage& storage) = 0; // under the storage's lock
    virtual HVNodePtr NextNode() = 0;                      // returns null at the end

protected:
    ~IHVNodeFilter() = default;
};

class CMemoryStorage::CNodesByPathFilter : public CComponentObjectBase, public IHVNodeFilter {
public:
    using InterfaceMap = Interfaces<IHVNodeFilter>;

    // For a deletion the filter returns the storage's own nodes, for a retrieval copies.
    CNodesByPathFilter(const HVNodePtr& filter, bool forDeletion);

    void SelectNodes(CMemoryStorage& storage) override;
    HVNodePtr NextNode() override;

private:
    const bool m_forDeletion;
    const std::wstring m_path;
    const bool m_isParent;
    const int32_t m_maximumDepth;
    std::deque<HVNodePtr> m_selected;
};

CComponentPtr<IHVNodeFilter> CreateNodeFilter(const HVNodePtr& filter, bool forDeletion);
