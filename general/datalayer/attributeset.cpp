#include "general/datalayer/attributeset.h"

Attribute::Attribute(std::wstring_view name, uint16_t type, ValueBlob value)
    : m_type(type)
    , m_nameLength(uint32_t(name.size()))
    , m_size(value.size)
{
    auto* text = reinterpret_cast<wchar_t*>(this + 1);
    text[name.copy(text, name.size())] = 0;
    if (value.size != 0)
        std::memcpy(text + name.size() + 1, value.data, value.size);
}

std::unique_ptr<Attribute> Attribute::Create(std::wstring_view name, uint16_t type, ValueBlob value)
{
    const TrailingBytes trailing{(name.size() + 1) * sizeof(wchar_t) + value.size};
    return std::unique_ptr<Attribute>(new (trailing) Attribute(name, type, value));
}

AttributeSet::AttributeSet(const AttributeSet& other)
{
    m_attributes.reserve(other.m_attributes.size());
    for (const auto& attribute : other.m_attributes) {
        Append(Attribute::Create(attribute->Name(), attribute->Type(), attribute->Value()));
        m_attributes.back()->flagged = attribute->flagged;
    }
}

void AttributeSet::Append(std::unique_ptr<Attribute> attribute)
{
    attribute->m_position = uint32_t(m_attributes.size());
    m_attributes.push_back(std::move(attribute));
    try {
        m_index.Added(m_attributes, m_attributes.back().get());
    } catch (...) {
        m_attributes.pop_back();
        throw;
    }
}

void AttributeSet::Set(std::wstring_view name, uint16_t type, ValueBlob value)
{
    std::unique_ptr<Attribute> attribute = Attribute::Create(name, type, value);
    Attribute* old = Find(name);
    if (!old)
        return Append(std::move(attribute));
    attribute->m_position = old->m_position;
    m_index.Replace(old, attribute.get());
    m_attributes[old->m_position].swap(attribute);
}

bool AttributeSet::Remove(std::wstring_view name)
{
    Attribute* attribute = Find(name);
    if (!attribute)
        return false;
    m_index.Removing(attribute);
    const uint32_t position = attribute->m_position;
    m_attributes[position].swap(m_attributes.back());
    m_attributes[position]->m_position = position;
    m_attributes.pop_back();
    return true;
}

void AttributeSet::GetSorted(std::vector<Attribute*>& attributes) const
{
    attributes.clear();
    attributes.reserve(m_attributes.size());
    for (const auto& attribute : m_attributes)
        attributes.push_back(attribute.get());
    const auto byName = [](const Attribute* left, const Attribute* right) { return left->Name() < right->Name(); };
    if (!std::is_sorted(attributes.begin(), attributes.end(), byName))
        std::sort(attributes.begin(), attributes.end(), byName);
}

void AttributeSet::Release()
{
    if (m_useCount.fetch_sub(1, std::memory_order_acq_rel) == 1)
        delete this;
}
