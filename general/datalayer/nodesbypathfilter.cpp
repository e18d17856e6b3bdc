#include "general/datalayer/nodesbypathfilter.h"

namespace {

constexpr const wchar_t* filterByPathType = L"FilterByPath";

} // namespace

HVNodePtr MakeFilterByPathNode(WStringRef path, bool isParent, int32_t maximumDepth)
{
    HVNodePtr filter = make_node(nullptr, filterByPathType);
    filter.SetStringAttribute(L"NodePath", path.Characters(), path.Length());
    filter.SetBoolAttribute(L"IsParent", isParent);
    filter.SetULongAttribute(L"MaxDepth", uint32_t(maximumDepth));
    return filter;
}

CComponentPtr<IHVNodeFilter> CreateNodeFilter(const HVNodePtr& filter, bool forDeletion)
{
    if (filter.GetType() != filterByPathType)
        ThrowHR(HVSTORAGE_E_INVALID_FILTER);
    HRESULT result = S_OK;
    return {CComponentObject<CMemoryStorage::CNodesByPathFilter>::Create(result, filter, forDeletion), true};
}

CMemoryStorage::CNodesByPathFilter::CNodesByPathFilter(const HVNodePtr& filter, bool forDeletion)
    : m_forDeletion(forDeletion)
    , m_path(filter.GetStringAttribute(L"NodePath"))
    , m_isParent(filter.GetBoolAttributeOr(L"IsParent", false))
    , m_maximumDepth(int32_t(filter.GetULongAttributeOr(L"MaxDepth", uint32_t(-1))))
{
    if (m_path.find(L'\\') == std::wstring::npos)
        ThrowHR(E_NOTIMPL); // a relative path has no base node here
    if (!IsAbsoluteNodePath(m_path))
        ThrowHR(HVSTORAGE_E_INVALID_PATH);
}

void CMemoryStorage::CNodesByPathFilter::SelectNodes(CMemoryStorage& storage)
{
    const bool topLevel = m_path == L"\\";
    if (topLevel && !m_isParent)
        ThrowHR(HVSTORAGE_E_INVALID_PATH);
    HVNodePtr node;
    if (!topLevel && !(node = storage.FindNode(m_path)))
        return;
    if (!m_isParent)
        m_selected.push_back(std::move(node));
    else
        for (HVNodePtr& child : storage.GetChildren(node))
            m_selected.push_back(std::move(child));
}

HVNodePtr CMemoryStorage::CNodesByPathFilter::NextNode()
{
    if (m_selected.empty())
        return {};
    HVNodePtr node = std::move(m_selected.front());
    m_selected.pop_front();
    return m_forDeletion ? node : node.Clone(m_maximumDepth);
}
