#include "general/datalayer/attributeset.h"

#include <algorithm>

Attribute::Attribute(std::wstring_view name, uint16_t type, uint16_t storedType, ValueBlob value)
    : m_narrow(storedType != type)
    , m_type(type)
    , m_nameLength(uint32_t(name.size()))
    , m_size(value.size)
    , m_bytes(std::make_unique_for_overwrite<std::byte[]>(name.size() * sizeof(wchar_t) + value.size))
{
    std::byte* const bytes = std::ranges::copy(std::as_bytes(std::span(name)), m_bytes.get()).out;
    std::copy_n(value.data, value.size, bytes);
}

Attribute::Attribute(const Attribute& other) : Attribute(other.Name(), other.Type(), other.StoredType(), other.Value())
{
    flagged = other.flagged;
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

AttributeSet::AttributeSet(std::vector<Attribute> attributes) : m_attributes(std::move(attributes))
{
    // Documents are written sorted, so most input is sorted and then has no duplicates.
    if (std::ranges::adjacent_find(m_attributes, std::ranges::greater_equal(), &Attribute::Name) == m_attributes.end())
        return;
    std::ranges::stable_sort(m_attributes, {}, &Attribute::Name);
    const auto sameName = [](const Attribute& left, const Attribute& right) { return left.Name() == right.Name(); };
    const auto kept = std::unique(m_attributes.rbegin(), m_attributes.rend(), sameName);
    m_attributes.erase(m_attributes.begin(), kept.base());
}

Attribute* AttributeSet::Find(std::wstring_view name)
{
    const auto found = std::ranges::lower_bound(m_attributes, name, {}, &Attribute::Name);
    return found != m_attributes.end() && found->Name() == name ? &*found : nullptr;
}

void AttributeSet::Set(Attribute attribute)
{
    const auto place = std::ranges::lower_bound(m_attributes, attribute.Name(), {}, &Attribute::Name);
    if (place != m_attributes.end() && place->Name() == attribute.Name())
        *place = std::move(attribute);
    else
        m_attributes.insert(place, std::move(attribute));
}

bool AttributeSet::Remove(std::wstring_view name)
{
    const Attribute* const found = Find(name);
    if (found)
        m_attributes.erase(m_attributes.begin() + (found - m_attributes.data()));
    return found;
}

void AttributeSet::Release()
{
    if (m_useCount.fetch_sub(1, std::memory_order_acq_rel) == 1)
        delete this;
}
