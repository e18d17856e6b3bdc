#pragma once
// A node's name, and through its parent record the node's path. Records never change: a node that is renamed or moved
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
    // Empty for the path "\". Throws HVNODE_E_INVALID_PATH for what is no absolute path, and for one of more than
    // MaximumNodeLevels names.
    static NodePathPtr Parse(std::wstring_view path);

    // The name lies behind the object, in the same memory.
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
    const NodePathRecord* m_parent; // counted
};
