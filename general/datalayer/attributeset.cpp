#include "general/datalayer/attributeset.h"

#include <algorithm>

namespace {

// Whole wide characters, so that the next attribute is aligned too.
size_t MemorySize(size_t nameLength, size_t valueSize)
{
    const size_t valueCharacters = (valueSize + sizeof(wchar_t) - 1) / sizeof(wchar_t);
    return sizeof(Attribute) + (nameLength + valueCharacters) * sizeof(wchar_t);
}

size_t MemorySize(const Attribute& attribute)
{
    return MemorySize(attribute.Name().size(), attribute.Value().size);
}

} // namespace

Attribute::Attribute(std::wstring_view name, uint16_t type, ValueBlob value) : m_nameLength(uint32_t(name.size()))
{
    name.copy(const_cast<wchar_t*>(NameText()), name.size());
    SetValue(type, value);
}

void Attribute::SetValue(uint16_t type, ValueBlob value)
{
    m_type = type;
    m_size = value.size;
    if (value.size != 0)
        std::memcpy(const_cast<std::byte*>(Value().data), value.data, value.size);
}

void PackedAttributes::Add(std::wstring_view name, uint16_t type, ValueBlob value, bool flagged)
{
    const size_t start = m_bytes.size();
    m_bytes.resize(start + MemorySize(name.size(), value.size));
    auto* attribute = new (&m_bytes[start]) Attribute(name, type, value);
    attribute->flagged = flagged;
    attribute->m_packed = true;
    ++m_count;
}

void PackedAttributes::Clear()
{
    m_bytes.clear();
    m_count = 0;
}

AttributeSet::AttributeSet(PackedAttributes attributes) : m_packed(std::move(attributes))
{
    m_attributes.reserve(m_packed.m_count);
    std::byte* memory = m_packed.m_bytes.data();
    bool sorted = true;
    for (size_t i = 0; i < m_packed.m_count; ++i) {
        auto* attribute = reinterpret_cast<Attribute*>(memory);
        memory += MemorySize(*attribute);
        // Most come sorted, as documents are written: then none can be there twice.
        sorted = sorted && (i == 0 || m_attributes.back()->Name() < attribute->Name());
        if (Attribute* old = sorted ? nullptr : Find(attribute->Name()))
            Replace(old, attribute);
        else
            Append(attribute);
    }
}

AttributeSet::AttributeSet(const AttributeSet& other)
    : AttributeSet([&] {
        size_t size = 0;
        for (const Attribute* attribute : other.m_attributes)
            size += MemorySize(*attribute);
        PackedAttributes packed;
        packed.m_bytes.reserve(size);
        for (const Attribute* attribute : other.m_attributes)
            packed.Add(attribute->Name(), attribute->Type(), attribute->Value(), attribute->flagged);
        return packed;
    }())
{
}

AttributeSet::~AttributeSet()
{
    for (size_t i = 0; m_singleCount != 0; ++i)
        Free(m_attributes[i]);
}

void AttributeSet::Free(Attribute* attribute)
{
    if (attribute->m_packed)
        return;
    ::operator delete(attribute);
    --m_singleCount;
}

void AttributeSet::Append(Attribute* attribute)
{
    const size_t position = m_attributes.size();
    attribute->m_position = uint32_t(position);
    try {
        m_attributes.push_back(attribute);
        m_index.Added(m_attributes, attribute);
    } catch (...) {
        m_attributes.resize(position);
        Free(attribute);
        throw;
    }
}

void AttributeSet::Replace(Attribute* old, Attribute* attribute)
{
    attribute->m_position = old->m_position;
    m_attributes[old->m_position] = attribute;
    m_index.Replace(old, attribute);
    Free(old);
}

void AttributeSet::Set(std::wstring_view name, uint16_t type, ValueBlob value)
{
    Attribute* old = Find(name);
    if (old && old->m_size == value.size) {
        old->SetValue(type, value);
        old->flagged = true;
        return;
    }
    void* memory = ::operator new(MemorySize(name.size(), value.size));
    auto* attribute = new (memory) Attribute(name, type, value);
    ++m_singleCount;
    if (old)
        Replace(old, attribute);
    else
        Append(attribute);
}

bool AttributeSet::Remove(std::wstring_view name)
{
    Attribute* attribute = Find(name);
    if (!attribute)
        return false;
    m_index.Removing(attribute);
    m_attributes.back()->m_position = attribute->m_position;
    m_attributes[attribute->m_position] = m_attributes.back();
    m_attributes.pop_back();
    Free(attribute);
    return true;
}

void AttributeSet::GetSorted(std::vector<Attribute*>& attributes) const
{
    attributes = m_attributes;
    const auto byName = [](const Attribute* left, const Attribute* right) { return left->Name() < right->Name(); };
    if (!std::is_sorted(attributes.begin(), attributes.end(), byName))
        std::sort(attributes.begin(), attributes.end(), byName);
}

void AttributeSet::Release()
{
    if (m_useCount.fetch_sub(1, std::memory_order_acq_rel) == 1)
        delete this;
}
