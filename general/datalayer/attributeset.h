#pragma once
// The attributes of a node, sorted by name. A node and its clones share one set (copy on write): a set may be changed
// only while a single node holds it.

#include "common/helpers/componentptr.h"
#include "general/datalayer/attributevalue.h"

#include <atomic>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

class Attribute {
public:
    // The value has the form of `storedType`: the type itself, or Utf8String for a wide text that is all ASCII, which
    // takes a quarter of the memory.
    Attribute(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value);
    Attribute(const Attribute& other);
    Attribute(Attribute&&) = default;
    Attribute& operator=(Attribute&&) = default;

    std::wstring_view Name() const { return {reinterpret_cast<const wchar_t*>(m_bytes.get()), m_nameLength}; }
    uint16_t Type() const { return m_type; }
    uint16_t StoredType() const { return m_narrow ? HVValueType::Utf8String : m_type; }
    ValueBlob Value() const { return {m_bytes.get() + m_nameLength * sizeof(wchar_t), m_size}; }
    // Copies the value, in the format of its type, if the buffer is large enough. Returns the size in that format.
    uint32_t CopyValue(void* buffer, uint32_t capacity) const;

    bool flagged = true; // set when the value is written

private:
    bool m_narrow;
    uint16_t m_type;
    uint32_t m_nameLength;
    uint32_t m_size;
    std::unique_ptr<std::byte[]> m_bytes; // the name, then the value: a document has hundreds of thousands of them
};

class AttributeSet {
public:
    AttributeSet() = default;
    explicit AttributeSet(std::vector<Attribute> attributes); // in any order; of duplicate names the last wins
    AttributeSet(const AttributeSet& other) : m_attributes(other.m_attributes) {}
    AttributeSet& operator=(const AttributeSet&) = delete;

    std::span<Attribute> All() { return m_attributes; }
    Attribute* Find(std::wstring_view name);
    void Set(Attribute attribute);
    bool Remove(std::wstring_view name);

    void AddRef() { m_useCount.fetch_add(1, std::memory_order_relaxed); }
    void Release();
    bool IsShared() const { return m_useCount.load(std::memory_order_acquire) > 1; }

private:
    std::atomic<uint32_t> m_useCount{1};
    std::vector<Attribute> m_attributes;
};
using AttributeSetPtr = CComponentPtr<AttributeSet>;
