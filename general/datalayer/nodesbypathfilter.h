#pragma once
// What a retrieval or a deletion concerns. For a retrieval it is also the context that the caller keeps to get the
// rest.

#include "general/datalayer/memorystorage.h"

#include <deque>

// Used inside the data layer only: it throws.
class IHVNodeFilter : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{4F5F4FD8-2195-4BC3-BFD8-7887FC2119F1}"_guid;

    virtual void SelectNodes(CMemoryStorage& storage) = 0; // under the storage's lock
    virtual HVNodePtr NextNode() = 0;                      // empty when all have been given

protected:
    ~IHVNodeFilter() = default;
};

class CMemoryStorage::CNodesByPathFilter : public CComponentObjectBase, public IHVNodeFilter {
public:
    using InterfaceMap = Interfaces<IHVNodeFilter>;

    // A deletion needs the nodes of the storage themselves, a retrieval gives copies.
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
