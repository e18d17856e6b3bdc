// The attributes of CHVNodeImpl.

#include "general/datalayer/hvnodeimpl.h"
#include "general/datalayer/nodeoperation.h"

#include <algorithm>

HRESULT CHVNodeImpl::SetAttribute(const wchar_t* name, uint16_t valueType, const void* data, uint32_t size)
{
    if (!name)
        return E_POINTER;
    TraceScope trace(DBG3, L"CHVNodeImpl::SetAttribute");
    LOG(DBG3, L"Name: " << name);
    LOG(DBG3, L"Type: " << valueType);
    return RunOperation(L"CHVNodeImpl::SetAttribute", [&] {
        if (!IsValidValue(valueType, data, size))
            ThrowHR(HRESULT_FROM_WIN32(ERROR_INVALID_DATA));
        std::lock_guard lock(m_mutex);
        OwnAttributes().Set(Attribute(name, valueType, valueType, {static_cast<const std::byte*>(data), size}));
        return S_OK;
    });
}

HRESULT CHVNodeImpl::DeleteAttribute(const wchar_t* name)
{
    TraceScope trace(DBG3, L"CHVNodeImpl::DeleteAttribute");
    LOG(DBG3, L"Name: " << name);
    return RunOperation(DBG2, L"DeleteAttribute", name, [&] {
        std::lock_guard lock(m_mutex);
        if (!name) {
            m_attributes = nullptr;
            return S_OK;
        }
        return OwnAttributes().Remove(name) ? S_OK : NotFound(L"DeleteAttribute", L"Attribute", name);
    });
}

HRESULT CHVNodeImpl::GetAttribute(const wchar_t* name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                                  uint16_t* storedType)
{
    if (!name)
        return E_POINTER;
    if (buffer && !size)
        return E_INVALIDARG;
    TraceScope trace(DBG3, L"CHVNodeImpl::GetAttribute");
    LOG(DBG3, L"Name: " << name);
    return RunOperation(DBG2, L"GetAttribute", name, [&] {
        std::lock_guard lock(m_mutex);
        const Attribute* attribute = m_attributes ? m_attributes->Find(name) : nullptr;
        if (!attribute)
            return NotFound(L"GetAttribute", L"Attribute", name);
        const uint16_t type = attribute->Type();
        if (storedType)
            *storedType = type;
        if (!size)
            return S_OK;
        const uint32_t capacity = buffer ? *size : 0;
        const ValueBlob value = attribute->Value();
        if (requestedType && *requestedType != type)
            ConvertValue(attribute->StoredType(), value.data, value.size, *requestedType, buffer, capacity, size);
        else
            *size = attribute->CopyValue(buffer, capacity);
        if (!buffer || capacity >= *size)
            return S_OK;
        LOG(DBG3, L"CHVNodeImpl::GetAttribute failed: " << HRES(HVNODE_E_SHORT_BUFFER));
        return HVNODE_E_SHORT_BUFFER;
    });
}

HRESULT CHVNodeImpl::GetAttributeNames(wchar_t* buffer, uint32_t* length)
{
    return CopyAttributeNames(false, buffer, length);
}

HRESULT CHVNodeImpl::GetFlaggedAttributeNames(wchar_t* buffer, uint32_t* length)
{
    return CopyAttributeNames(true, buffer, length);
}

HRESULT CHVNodeImpl::CopyAttributeNames(bool onlyFlagged, wchar_t* buffer, uint32_t* length)
{
    if (!length)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::GetAttributeNames", [&] {
        std::lock_guard lock(m_mutex);
        std::wstring names;
        for (const Attribute& attribute : Attributes())
            if (attribute.flagged || !onlyFlagged)
                (names += attribute.Name()) += L'\0';
        const HRESULT result = CopyText(names, false, buffer, length);
        return SUCCEEDED(result) ? result : MakeNodeError(result, nullptr, nullptr);
    });
}

HRESULT CHVNodeImpl::SetAttributeFlag(const wchar_t* name, BOOL set)
{
    return RunOperation(L"CHVNodeImpl::SetAttributeFlag", [&] {
        std::lock_guard lock(m_mutex);
        if (!m_attributes)
            return S_OK;
        OwnAttributes();
        const std::span<Attribute> attributes = FindAttributes(name);
        for (Attribute& attribute : attributes)
            attribute.flagged = set != FALSE;
        return attributes.empty() ? MakeNodeError(HVNODE_E_NOT_FOUND, L"Attribute", name) : S_OK;
    });
}

HRESULT CHVNodeImpl::GetAttributeFlag(const wchar_t* name, BOOL* set)
{
    if (!set)
        return E_POINTER;
    return RunOperation(L"CHVNodeImpl::GetAttributeFlag", [&] {
        std::lock_guard lock(m_mutex);
        if (!m_attributes && !name) {
            *set = FALSE;
            return S_OK;
        }
        const std::span<Attribute> attributes = FindAttributes(name);
        if (attributes.empty())
            return MakeNodeError(HVNODE_E_NOT_FOUND, L"Attribute", name);
        *set = std::ranges::any_of(attributes, &Attribute::flagged);
        return S_OK;
    });
}

// Returns the named attribute, or all for a null name.
std::span<Attribute> CHVNodeImpl::FindAttributes(const wchar_t* name) const
{
    if (!name)
        return Attributes();
    Attribute* const attribute = m_attributes ? m_attributes->Find(name) : nullptr;
    return {attribute, attribute ? size_t(1) : 0};
}

// Returns a writable set: created if there is none, copied if it is shared with clones.
AttributeSet& CHVNodeImpl::OwnAttributes()
{
    if (!m_attributes)
        m_attributes = AttributeSetPtr(new AttributeSet, true);
    else if (m_attributes->IsShared())
        m_attributes = AttributeSetPtr(new AttributeSet(*m_attributes), true);
    return *m_attributes;
}
