#pragma once
// The attributes of a node. A node and its clones share one set (copy on write): a set may be changed only while a
// single node holds it.

#include "common/helpers/componentptr.h"
#include "general/datalayer/attributevalue.h"
#include "general/datalayer/nameindex.h"

#include <atomic>
#include <string_view>
#include <vector>

// The name and the value follow the object in the same allocation.
class Attribute {
public:
    std::wstring_view Name() const { return {NameText(), m_nameLength}; }
    uint16_t Type() const { return m_type; }
    // The stored bytes. A wide text that is all ASCII may be stored as UTF-8, which takes a quarter of the memory.
    ValueBlob Value() const { return {reinterpret_cast<const std::byte*>(NameText() + m_nameLength), m_size}; }
    uint16_t StoredType() const { return m_narrow ? HVValueType::Utf8String : m_type; }
    // Copies the value, in the format of its type, if the buffer is large enough. Returns the size in that format.
    uint32_t CopyValue(void* buffer, uint32_t capacity) const;

    bool flagged = true; // set when the value is written

private:
    friend class AttributeSet;
    friend class PackedAttributes;
    Attribute(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value);
    void SetValue(uint16_t type, uint16_t storedType, ValueBlob value);
    const wchar_t* NameText() const { return reinterpret_cast<const wchar_t*>(this + 1); }

    bool m_packed : 1 = false; // shares its allocation with other attributes
    bool m_narrow : 1;
    uint16_t m_type;
    uint32_t m_nameLength;
    uint32_t m_size;
    uint32_t m_position = 0; // in the set
};

// A contiguous sequence of attributes from which a set is built. A document has hundreds of thousands of attributes, so
// a set that receives them all at once keeps them in one allocation.
class PackedAttributes {
public:
    // The value has the form of the stored type: the type itself, or Utf8String for a wide text that is all ASCII.
    void Add(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value, bool flagged = true);
    void Clear() { m_size = m_count = 0; }
    bool IsEmpty() const { return m_count == 0; }

private:
    friend class AttributeSet;
    void Reserve(size_t capacity);

    std::unique_ptr<std::byte[]> m_memory;
    size_t m_capacity = 0;
    size_t m_size = 0;
    size_t m_count = 0;
};

class AttributeSet {
public:
    AttributeSet() = default;
    AttributeSet(const AttributeSet& other);
    explicit AttributeSet(const PackedAttributes& attributes); // of duplicate names the last wins
    ~AttributeSet();
    AttributeSet& operator=(const AttributeSet&) = delete;

    const Attribute* Find(std::wstring_view name) const { return m_index.Find(m_attributes, name); }
    Attribute* Find(std::wstring_view name) { return m_index.Find(m_attributes, name); }
    void Set(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value); // as PackedAttributes::Add
    void Add(const PackedAttributes& attributes);
    bool Remove(std::wstring_view name);
    void GetSorted(std::vector<Attribute*>& attributes) const; // by name

    void AddRef() { m_useCount.fetch_add(1, std::memory_order_relaxed); }
    void Release();
    bool IsShared() const { return m_useCount.load(std::memory_order_acquire) > 1; }

private:
    void AddPacked(size_t count);
    void Free(Attribute* attribute);
    void Append(Attribute* attribute); // frees the attribute on failure
    void Replace(Attribute* old, Attribute* attribute);

    std::atomic<uint32_t> m_useCount{1};
    uint32_t m_singleCount = 0;            // separately allocated attributes
    std::unique_ptr<std::byte[]> m_packed; // the attributes passed to the constructor
    std::vector<Attribute*> m_attributes;  // in no order
    NameIndex<Attribute> m_index;
};
using AttributeSetPtr = CComponentPtr<AttributeSet>;
