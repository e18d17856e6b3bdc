#pragma once
// A node's name, and through its parent record the node's path. Records are immutable: a node that is renamed or moved
// gets a new one. So nodes share them freely, and a path can exist without the nodes that it names.

#include "common/helpers/componentptr.h"

#include <atomic>
#include <string>
#include <string_view>

class NodePathRecord;
using NodePathPtr = CComponentPtr<const NodePathRecord>;

class NodePathRecord {
public:
    // Throws HVNODE_E_INVALID_PATH for a name with a backslash.
    static NodePathPtr Create(std::wstring_view name, const NodePathPtr& parent);
    // Returns null for the path "\". Throws HVNODE_E_INVALID_PATH if the path is not absolute or has more than
    // MaximumNodeLevels names.
    static NodePathPtr Parse(std::wstring_view path);

    // The name follows the object in the same allocation.
    std::wstring_view Name() const { return {reinterpret_cast<const wchar_t*>(this + 1), m_length}; }
    const NodePathRecord* Parent() const { return m_parent; }
    std::wstring ParentPath() const;
    std::wstring FullPath() const;

    void AddRef() const { m_useCount.fetch_add(1, std::memory_order_relaxed); }
    void Release() const;

private:
    NodePathRecord(std::wstring_view name, const NodePathPtr& parent) noexcept;

    mutable std::atomic<uint32_t> m_useCount{1};
    uint32_t m_length;
    const NodePathRecord* m_parent; // owns a reference
};
