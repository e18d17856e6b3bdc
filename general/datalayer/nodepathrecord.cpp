#include "general/datalayer/nodepathrecord.h"

#include "common/errorhandling/results.h"
#include "general/datalayer/hvnode.h"

#include <algorithm>

NodePathRecord::NodePathRecord(std::wstring_view name, const NodePathPtr& parent) noexcept
    : m_length(uint32_t(name.size()))
    , m_parent(NodePathPtr(parent).Detach())
{
    name.copy(reinterpret_cast<wchar_t*>(this + 1), name.size());
}

NodePathPtr NodePathRecord::Create(std::wstring_view name, const NodePathPtr& parent)
{
    if (name.find(L'\\') != std::wstring_view::npos)
        ThrowHR(HVNODE_E_INVALID_PATH);
    void* memory = ::operator new(sizeof(NodePathRecord) + name.size() * sizeof(wchar_t));
    return NodePathPtr(new (memory) NodePathRecord(name, parent), true);
}

NodePathPtr NodePathRecord::Parse(std::wstring_view path)
{
    if (!path.starts_with(L'\\') || (path.size() > 1 && path.ends_with(L'\\')))
        ThrowHR(HVNODE_E_INVALID_PATH);
    NodePathPtr record;
    int32_t levels = 0;
    while (!path.empty()) {
        const size_t length = std::min(path.find(L'\\'), path.size());
        if (length != 0) {
            if (++levels > MaximumNodeLevels)
                ThrowHR(HVNODE_E_INVALID_PATH);
            record = Create(path.substr(0, length), record);
        }
        path.remove_prefix(std::min(length + 1, path.size()));
    }
    return record;
}

std::wstring NodePathRecord::ParentPath() const
{
    return m_parent ? m_parent->FullPath() : L"\\";
}

std::wstring NodePathRecord::FullPath() const
{
    size_t length = 0;
    for (const NodePathRecord* record = this; record; record = record->m_parent)
        length += 1 + record->m_length;
    std::wstring path(length, L'\\');
    for (const NodePathRecord* record = this; record; record = record->m_parent) {
        length -= record->m_length;
        record->Name().copy(&path[length], record->m_length);
        --length;
    }
    return path;
}

// A loop, not a recursion: a chain may be long.
void NodePathRecord::Release() const
{
    const NodePathRecord* record = this;
    while (record && record->m_useCount.fetch_sub(1, std::memory_order_acq_rel) == 1) {
        const NodePathRecord* parent = record->m_parent;
        ::operator delete(const_cast<NodePathRecord*>(record));
        record = parent;
    }
}
