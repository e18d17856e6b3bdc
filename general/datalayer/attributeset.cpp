#include "general/datalayer/attributeset.h"

#include <algorithm>

namespace {

// Rounded up to whole wide characters, so that the next attribute is aligned.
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

Attribute::Attribute(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value)
    : m_nameLength(uint32_t(name.size()))
{
    name.copy(const_cast<wchar_t*>(NameText()), name.size());
    SetValue(type, storedType, value);
}

void Attribute::SetValue(uint16_t type, uint16_t storedType, ValueBlob value)
{
    m_type = type;
    m_narrow = storedType != type;
    m_size = value.size;
    if (value.size != 0)
        std::memcpy(const_cast<std::byte*>(Value().data), value.data, value.size);
}

uint32_t Attribute::CopyValue(void* buffer, uint32_t capacity) const
{
    const ValueBlob value = Value();
    if (!m_narrow) {
        BlobWriter(buffer, capacity).Append(value.data, value.size);
        return value.size;
    }
    const uint32_t size = value.size * uint32_t(sizeof(wchar_t));
    if (buffer && size <= capacity) {
        auto* to = static_cast<std::byte*>(buffer);
        for (uint32_t i = 0; i < value.size; ++i, to += sizeof(wchar_t)) {
            const auto character = wchar_t(value.data[i]);
            std::memcpy(to, &character, sizeof(character));
        }
    }
    return size;
}

void PackedAttributes::Reserve(size_t capacity)
{
    auto memory = std::make_unique_for_overwrite<std::byte[]>(capacity);
    std::copy_n(m_memory.get(), m_size, memory.get());
    m_memory = std::move(memory);
    m_capacity = capacity;
}

void PackedAttributes::Add(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value, bool flagged)
{
    const size_t size = MemorySize(name.size(), value.size);
    if (size > m_capacity - m_size)
        Reserve(std::max<size_t>(1024, 2 * (m_size + size)));
    auto* attribute = new (m_memory.get() + m_size) Attribute(name, type, storedType, value);
    attribute->flagged = flagged;
    attribute->m_packed = true;
    m_size += size;
    ++m_count;
}

AttributeSet::AttributeSet(const PackedAttributes& attributes)
    : m_packed(std::make_unique_for_overwrite<std::byte[]>(attributes.m_size))
{
    std::copy_n(attributes.m_memory.get(), attributes.m_size, m_packed.get());
    AddPacked(attributes.m_count);
}

AttributeSet::AttributeSet(const AttributeSet& other)
{
    PackedAttributes attributes;
    size_t size = 0;
    for (const Attribute* attribute : other.m_attributes)
        size += MemorySize(*attribute);
    attributes.Reserve(size);
    for (const Attribute* attribute : other.m_attributes)
        attributes.Add(attribute->Name(), attribute->Type(), attribute->StoredType(), attribute->Value(),
                       attribute->flagged);
    m_packed = std::move(attributes.m_memory);
    AddPacked(attributes.m_count);
}

void AttributeSet::AddPacked(size_t count)
{
    m_attributes.reserve(count);
    std::byte* memory = m_packed.get();
    bool sorted = true;
    for (size_t i = 0; i < count; ++i) {
        auto* attribute = reinterpret_cast<Attribute*>(memory);
        memory += MemorySize(*attribute);
        // Documents are written sorted, so most input is sorted and then has no duplicates.
        sorted = sorted && (i == 0 || m_attributes.back()->Name() < attribute->Name());
        if (Attribute* old = sorted ? nullptr : Find(attribute->Name()))
            Replace(old, attribute);
        else
            Append(attribute);
    }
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

void AttributeSet::Set(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value)
{
    Attribute* old = Find(name);
    if (old && old->m_size == value.size) {
        old->SetValue(type, storedType, value);
        old->flagged = true;
        return;
    }
    void* memory = ::operator new(MemorySize(name.size(), value.size));
    auto* attribute = new (memory) Attribute(name, type, storedType, value);
    ++m_singleCount;
    if (old)
        Replace(old, attribute);
    else
        Append(attribute);
}

void AttributeSet::Add(const PackedAttributes& attributes)
{
    const std::byte* memory = attributes.m_memory.get();
    for (size_t i = 0; i < attributes.m_count; ++i) {
        const auto* attribute = reinterpret_cast<const Attribute*>(memory);
        memory += MemorySize(*attribute);
        Set(attribute->Name(), attribute->Type(), attribute->StoredType(), attribute->Value());
    }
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
