// The attribute operations of HVNodePtr.

#include "common/helpers/strings.h"
#include "general/datalayer/hvnodeptr.h"
#include "general/datalayer/nodetextreader.h"

namespace {

// Grows the container until the value fits; false when there is no such attribute.
template <class Container>
bool ReadValue(IHVNode* node, WStringRef name, uint16_t requestedType, Container& value, uint16_t* storedType)
{
    constexpr uint32_t unit = sizeof(typename Container::value_type);
    value.resize(value.capacity());
    for (;;) {
        const uint32_t offered = uint32_t(value.size()) * unit;
        uint32_t size = offered;
        const HRESULT result =
            GuardedNodeCall(node, &IHVNode::GetAttribute, name.Characters(), requestedType ? &requestedType : nullptr,
                            value.empty() ? nullptr : value.data(), &size, storedType);
        if (result == HVNODE_E_NOT_FOUND)
            return false;
        const bool retry = (SUCCEEDED(result) || result == HVNODE_E_SHORT_BUFFER) && size > offered;
        if (!retry)
            HRX hr = result;
        value.resize(size / unit + (size % unit != 0));
        if (!retry)
            return true;
    }
}

template <class Number>
bool TryGetNumber(const HVNodePtr& node, WStringRef name, uint16_t type, Number& value)
{
    Number read;
    if (!node.TryGetTypedAttribute(name, type, &read, sizeof(read)))
        return false;
    value = read;
    return true;
}

template <class Value>
Value MustGet(const HVNodePtr& node, bool (HVNodePtr::*tryGet)(WStringRef, Value&) const, WStringRef name)
{
    Value value{};
    if (!(node.*tryGet)(name, value))
        ThrowHR(HVNODE_E_NOT_FOUND);
    return value;
}

bool HasValue(const HVNodePtr& node, WStringRef name)
{
    uint16_t type = HVValueType::Empty;
    return node.HasAttribute(name, &type, nullptr) && type != HVValueType::Empty;
}

} // namespace

bool HVNodePtr::HasAttribute(WStringRef name, uint16_t* storedType, uint32_t* size) const
{
    return TryGetAttribute(name, nullptr, nullptr, size, storedType);
}

bool HVNodePtr::TryGetAttribute(WStringRef name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                                uint16_t* storedType) const
{
    const HRESULT result =
        GuardedNodeCall(m_node, &IHVNode::GetAttribute, name.Characters(), requestedType, buffer, size, storedType);
    if (result == HVNODE_E_NOT_FOUND)
        return false;
    HRX hr = result;
    return true;
}

bool HVNodePtr::TryGetTypedAttribute(WStringRef name, uint16_t requestedType, void* buffer, uint32_t bufferSize,
                                     uint32_t* size, uint16_t* storedType) const
{
    uint32_t needed = bufferSize;
    const bool found = TryGetAttribute(name, &requestedType, buffer, &needed, storedType);
    if (found && size)
        *size = needed;
    return found;
}

bool HVNodePtr::GetRawAttribute(WStringRef name, std::vector<std::byte>& bytes, uint16_t* storedType) const
{
    bytes.reserve(128);
    return ReadValue(m_node, name, HVValueType::Empty, bytes, storedType);
}

bool HVNodePtr::GetAttributeBytes(WStringRef name, uint16_t requestedType, std::vector<std::byte>& bytes,
                                  uint16_t* storedType) const
{
    return ReadValue(m_node, name, requestedType, bytes, storedType);
}

bool HVNodePtr::GetAttributeData(WStringRef name, uint16_t requestedType, std::vector<int32_t>& units,
                                 uint16_t* storedType) const
{
    return ReadValue(m_node, name, requestedType, units, storedType);
}

bool HVNodePtr::TryGetLongAttribute(WStringRef name, int32_t& value) const
{
    return TryGetNumber(*this, name, HVValueType::Int32, value);
}

bool HVNodePtr::TryGetULongAttribute(WStringRef name, uint32_t& value) const
{
    return TryGetNumber(*this, name, HVValueType::UInt32, value);
}

bool HVNodePtr::TryGetLongLongAttribute(WStringRef name, int64_t& value) const
{
    return TryGetNumber(*this, name, HVValueType::Int64, value);
}

bool HVNodePtr::TryGetULongLongAttribute(WStringRef name, uint64_t& value) const
{
    return TryGetNumber(*this, name, HVValueType::UInt64, value);
}

bool HVNodePtr::TryGetBoolAttribute(WStringRef name, bool& value) const
{
    uint8_t byte = 0;
    if (!TryGetNumber(*this, name, HVValueType::Bool, byte))
        return false;
    value = byte != 0;
    return true;
}

bool HVNodePtr::TryGetGuidAttribute(WStringRef name, GUID& value) const
{
    return TryGetNumber(*this, name, HVValueType::Guid, value);
}

bool HVNodePtr::TryGetStringAttribute(WStringRef name, std::wstring& value) const
{
    const HRESULT result = ReadNodeText(
        [&](wchar_t* buffer, uint32_t* length) {
            const uint16_t type = HVValueType::Utf16String;
            uint32_t size = *length * uint32_t(sizeof(wchar_t));
            const HRESULT read =
                GuardedNodeCall(m_node, &IHVNode::GetAttribute, name.Characters(), &type, buffer, &size, nullptr);
            *length = size / uint32_t(sizeof(wchar_t));
            return read;
        },
        value);
    if (SUCCEEDED(result))
        return true;
    value.clear();
    if (result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
    return false;
}

bool HVNodePtr::GetStringListAttribute(WStringRef name, std::vector<std::wstring>& values) const
{
    std::wstring text;
    if (!ReadValue(m_node, name, HVValueType::ListOf(HVValueType::Utf16String), text, nullptr))
        return false;
    values.clear();
    if (!text.empty()) {
        text.pop_back();
        values = SplitString(text, std::wstring_view(L"", 1));
    }
    return true;
}

bool HVNodePtr::GetLongListAttribute(WStringRef name, std::vector<int32_t>& values) const
{
    return GetAttributeData(name, HVValueType::ListOf(HVValueType::Int32), values);
}

int32_t HVNodePtr::GetLongAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetLongAttribute, name);
}

uint32_t HVNodePtr::GetULongAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetULongAttribute, name);
}

uint64_t HVNodePtr::GetULongLongAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetULongLongAttribute, name);
}

bool HVNodePtr::GetBoolAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetBoolAttribute, name);
}

GUID HVNodePtr::GetGuidAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetGuidAttribute, name);
}

std::wstring HVNodePtr::GetStringAttribute(WStringRef name) const
{
    return MustGet(*this, &HVNodePtr::TryGetStringAttribute, name);
}

int32_t HVNodePtr::GetLongAttributeOr(WStringRef name, int32_t defaultValue) const
{
    return HasValue(*this, name) ? GetLongAttribute(name) : defaultValue;
}

uint32_t HVNodePtr::GetULongAttributeOr(WStringRef name, uint32_t defaultValue) const
{
    return HasValue(*this, name) ? GetULongAttribute(name) : defaultValue;
}

bool HVNodePtr::GetBoolAttributeOr(WStringRef name, bool defaultValue) const
{
    return HasValue(*this, name) ? GetBoolAttribute(name) : defaultValue;
}

std::wstring HVNodePtr::GetStringAttributeOrDefault(WStringRef name, std::wstring_view defaultValue) const
{
    return HasValue(*this, name) ? GetStringAttribute(name) : std::wstring(defaultValue);
}

std::optional<uint64_t> HVNodePtr::GetOptionalULongLongAttribute(WStringRef name) const
{
    return HasValue(*this, name) ? std::optional(GetULongLongAttribute(name)) : std::nullopt;
}

void HVNodePtr::SetAttributeRaw(WStringRef name, uint16_t valueType, const void* data, size_t size)
{
    if (size > UINT32_MAX)
        ThrowHR(E_OUTOFMEMORY);
    HRX hr = GuardedNodeCall(m_node, &IHVNode::SetAttribute, name.Characters(), valueType, data, uint32_t(size));
}

void HVNodePtr::SetStringAttribute(WStringRef name, const wchar_t* text, int32_t length)
{
    CheckPointerOrThrow(text);
    const size_t size = length < 0 ? std::wstring_view(text).size() : size_t(length);
    SetAttributeRaw(name, HVValueType::Utf16String, text, (size + 1) * sizeof(wchar_t));
}

void HVNodePtr::SetStringAttribute(WStringRef name, const std::wstring& text)
{
    SetAttributeRaw(name, HVValueType::Utf16String, text.c_str(), (text.size() + 1) * sizeof(wchar_t));
}

void HVNodePtr::SetLongAttribute(WStringRef name, int32_t value)
{
    SetAttributeRaw(name, HVValueType::Int32, &value, sizeof(value));
}

void HVNodePtr::SetULongAttribute(WStringRef name, uint32_t value)
{
    SetAttributeRaw(name, HVValueType::UInt32, &value, sizeof(value));
}

void HVNodePtr::SetLongLongAttribute(WStringRef name, int64_t value)
{
    SetAttributeRaw(name, HVValueType::Int64, &value, sizeof(value));
}

void HVNodePtr::SetULongLongAttribute(WStringRef name, uint64_t value)
{
    SetAttributeRaw(name, HVValueType::UInt64, &value, sizeof(value));
}

void HVNodePtr::SetBoolAttribute(WStringRef name, bool value)
{
    const uint8_t byte = value;
    SetAttributeRaw(name, HVValueType::Bool, &byte, sizeof(byte));
}

void HVNodePtr::SetGuidAttribute(WStringRef name, REFGUID value)
{
    SetAttributeRaw(name, HVValueType::Guid, &value, sizeof(value));
}

void HVNodePtr::SetStringListAttribute(WStringRef name, const std::wstring* texts, size_t count)
{
    std::wstring list;
    for (size_t i = 0; i < count; ++i)
        (list += texts[i]) += L'\0';
    SetAttributeRaw(name, HVValueType::ListOf(HVValueType::Utf16String), list.data(), list.size() * sizeof(wchar_t));
}

void HVNodePtr::SetLongListAttribute(WStringRef name, const int32_t* values, size_t count)
{
    SetAttributeRaw(name, HVValueType::ListOf(HVValueType::Int32), values, count * sizeof(int32_t));
}

void HVNodePtr::RemoveAttribute(WStringRef name, bool mustExist)
{
    const HRESULT result = GuardedNodeCall(m_node, &IHVNode::DeleteAttribute, name.Characters());
    if (mustExist || result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
}

std::vector<std::wstring> HVNodePtr::GetAttributeNames() const
{
    std::wstring names;
    if (GetAttributeNamesText(*this, names).Failed())
        return {};
    return SplitString(names, std::wstring_view(L"", 1), SplitSkipEmpty);
}

void HVNodePtr::CopyAttributeIfChanged(const HVNodePtr& source, WStringRef sourceName, HVNodePtr& target,
                                       WStringRef targetName, std::vector<std::byte>& scratch, bool* changed,
                                       bool mustExist)
{
    uint16_t type = HVValueType::Empty;
    if (!source.GetRawAttribute(sourceName, scratch, &type)) {
        if (mustExist)
            ThrowHR(HVNODE_E_NOT_FOUND);
        return;
    }
    if (changed) {
        std::vector<std::byte> bytes;
        uint16_t targetType = HVValueType::Empty;
        *changed = !target.GetRawAttribute(targetName, bytes, &targetType) ||
                   !AttributeValuesEqual(type, scratch, targetType, bytes);
        if (!*changed)
            return;
    }
    target.SetAttributeRaw(targetName, type, scratch.empty() ? nullptr : scratch.data(), scratch.size());
}

void CopyAttributes(const HVNodePtr& source, HVNodePtr& target)
{
    std::vector<std::byte> scratch;
    std::wstring names;
    HRX hr = GetAttributeNamesText(source, names);
    // An empty list and a list with one empty name are indistinguishable here.
    for (const std::wstring& name : SplitString(names, std::wstring_view(L"", 1)))
        HVNodePtr::CopyAttributeIfChanged(source, name, target, name, scratch, nullptr, !name.empty());
}

void ReplaceAttributes(const HVNodePtr& source, HVNodePtr& target)
{
    if (source == target)
        return;
    target.RemoveAttribute(nullptr);
    CopyAttributes(source, target);
}

bool AttributeValuesEqual(uint16_t type, const std::vector<std::byte>& bytes, uint16_t otherType,
                          const std::vector<std::byte>& otherBytes)
{
    return type == otherType && bytes == otherBytes;
}
