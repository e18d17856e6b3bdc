#pragma once
// The attributes of a node. A node and its clones share one set until one of them writes: only a set that a single node
// holds may be changed.

#include "common/helpers/componentptr.h"
#include "general/datalayer/attributevalue.h"
#include "general/datalayer/nameindex.h"
#include "general/datalayer/trailingbytes.h"

#include <atomic>
#include <memory>
#include <string_view>
#include <vector>

// A document has hundreds of thousands of attributes: each is one block of memory, with the name and the value behind
// the object.
class Attribute : public HasTrailingBytes {
public:
    static std::unique_ptr<Attribute> Create(std::wstring_view name, uint16_t type, ValueBlob value);

    std::wstring_view Name() const { return {NameText(), m_nameLength}; } // a NUL follows
    uint16_t Type() const { return m_type; }
    ValueBlob Value() const { return {reinterpret_cast<const std::byte*>(NameText() + m_nameLength + 1), m_size}; }

    bool flagged = true; // set by whoever writes the value

private:
    friend class AttributeSet;
    Attribute(std::wstring_view name, uint16_t type, ValueBlob value);
    const wchar_t* NameText() const { return reinterpret_cast<const wchar_t*>(this + 1); }

    uint16_t m_type;
    uint32_t m_nameLength;
    uint32_t m_size;
    uint32_t m_position = 0; // in the set
};

class AttributeSet {
public:
    AttributeSet() = default;
    AttributeSet(const AttributeSet& other);
    AttributeSet& operator=(const AttributeSet&) = delete;

    const Attribute* Find(std::wstring_view name) const { return m_index.Find(m_attributes, name); }
    Attribute* Find(std::wstring_view name) { return m_index.Find(m_attributes, name); }
    void Set(std::wstring_view name, uint16_t type, ValueBlob value); // the value has the form of its type
    bool Remove(std::wstring_view name);
    size_t Count() const { return m_attributes.size(); }
    // In the order of their names.
    void GetSorted(std::vector<Attribute*>& attributes) const;

    void AddRef() { m_useCount.fetch_add(1, std::memory_order_relaxed); }
    void Release();
    bool IsShared() const { return m_useCount.load(std::memory_order_acquire) > 1; }

private:
    void Append(std::unique_ptr<Attribute> attribute);

    std::atomic<uint32_t> m_useCount{1};
    std::vector<std::unique_ptr<Attribute>> m_attributes; // in no order
    NameIndex<Attribute> m_index;
};
using AttributeSetPtr = CComponentPtr<AttributeSet>;
