#include "general/datalayer/hvnodeptr.h"

#include "common/helpers/strings.h"
#include "general/datalayer/attributevalue.h"

#include <utility>

namespace {

// Most texts fit the first buffer and need one call. `read` takes a buffer and its length in characters, in and out.
template <class Read>
HRESULT ReadText(Read&& read, std::wstring& text)
{
    wchar_t buffer[128];
    uint32_t capacity = uint32_t(std::size(buffer));
    uint32_t length = capacity;
    HRESULT result = read(buffer, &length);
    if (SUCCEEDED(result)) {
        text.assign(buffer, length ? length - 1 : 0);
        return result;
    }
    while (result == HVNODE_E_SHORT_BUFFER && length > capacity) {
        capacity = length;
        text.resize(length - 1);
        result = read(text.data(), &length);
    }
    if (SUCCEEDED(result))
        text.resize(length ? length - 1 : 0);
    return result;
}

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

HRES ReadNames(const HVNodePtr& node, HRESULT (IHVNode::*operation)(wchar_t*, uint32_t*), std::wstring& names)
{
    return ReadText(
        [&](wchar_t* buffer, uint32_t* length) { return GuardedNodeCall(node.Get(), operation, buffer, length); },
        names);
}

} // namespace

bool IsAbsoluteNodePath(WStringRef text)
{
    CheckPointerOrThrow(text.Characters());
    return text.Characters()[0] == L'\\';
}

HVNodePtr::HVNodePtr(IHVNode* node, bool attach) : m_node(node)
{
    if (m_node && !attach)
        HRX hr = GuardedNodeAddRef(node, &m_node);
}

HVNodePtr::HVNodePtr(WStringRef name, WStringRef type)
{
    HRX hr = CreateHVNode(name.Characters(), type.Characters(), &m_node);
}

HVNodePtr::HVNodePtr(const HVNodePtr& other) : HVNodePtr(other.m_node)
{
}

HVNodePtr::HVNodePtr(HVNodePtr&& other) noexcept : m_node(other.Detach())
{
}

HVNodePtr::~HVNodePtr()
{
    GuardedNodeRelease(m_node);
}

HVNodePtr& HVNodePtr::operator=(const HVNodePtr& other)
{
    Assign(other.m_node);
    return *this;
}

HVNodePtr& HVNodePtr::operator=(HVNodePtr&& other) noexcept
{
    HVNodePtr old(std::move(other)); // swapped: the old node goes last
    std::swap(m_node, old.m_node);
    return *this;
}

void HVNodePtr::Assign(IHVNode* node)
{
    if (node != m_node)
        *this = HVNodePtr(node);
}

void HVNodePtr::Release()
{
    GuardedNodeRelease(Detach());
}

IHVNode** HVNodePtr::ReleaseForOut()
{
    Release();
    return &m_node;
}

IHVNode* HVNodePtr::Detach()
{
    return std::exchange(m_node, nullptr);
}

std::wstring HVNodePtr::GetName(NodeNameKind kind) const
{
    std::wstring name;
    const HRESULT result =
        ReadText([&](wchar_t* buffer,
                     uint32_t* length) { return GuardedNodeCall(m_node, &IHVNode::GetName, kind, buffer, length); },
                 name);
    return SUCCEEDED(result) ? name : std::wstring();
}

std::wstring HVNodePtr::GetType() const
{
    std::wstring type;
    return ReadNames(*this, &IHVNode::GetType, type).Succeeded() ? type : std::wstring();
}

void HVNodePtr::SetName(NodeNameKind kind, WStringRef name)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::SetName, kind, name.Characters());
}

void HVNodePtr::SetType(WStringRef type)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::SetType, type.Characters());
}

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
    const HRESULT result = ReadText(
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

void HVNodePtr::AddChild(const HVNodePtr& child)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::AddChild, child.Get());
}

void HVNodePtr::RemoveChild(const HVNodePtr& child)
{
    HRX hr = GuardedNodeCall(m_node, &IHVNode::RemoveChild, child.Get());
}

// From the end: nothing has to move up.
void HVNodePtr::RemoveAllChildren()
{
    for (uint32_t count = GetChildCount(); count != 0; --count)
        HRX hr = GuardedNodeCall(m_node, &IHVNode::RemoveChildByIndex, count - 1);
}

uint32_t HVNodePtr::GetChildCount() const
{
    uint32_t count = 0;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::GetChildCount, &count);
    return count;
}

HVNodePtr HVNodePtr::GetChildByIndex(uint32_t index, bool mustExist) const
{
    HVNodePtr child;
    const HRESULT result = GuardedNodeCall(m_node, &IHVNode::GetChildByIndex, index, child.ReleaseForOut());
    if (mustExist || result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
    return child;
}

HVNodePtr HVNodePtr::GetChild(WStringRef name, bool mustExist) const
{
    HVNodePtr child;
    const HRESULT result = GuardedNodeCall(m_node, &IHVNode::GetChildByName, name.Characters(), child.ReleaseForOut());
    if (mustExist || result != HVNODE_E_NOT_FOUND)
        HRX hr = result;
    return child;
}

std::vector<HVNodePtr> HVNodePtr::GetChildren() const
{
    std::vector<HVNodePtr> children;
    children.reserve(GetChildCount());
    ForEachChild([&](HVNodePtr& child) { children.push_back(std::move(child)); });
    return children;
}

HVNodePtr HVNodePtr::GetParent() const
{
    HVNodePtr parent;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::GetParent, parent.ReleaseForOut());
    return parent;
}

HVNodePtr HVNodePtr::Clone(int32_t depth, uint32_t flags) const
{
    HVNodePtr copy;
    HRX hr = GuardedNodeCall(m_node, &IHVNode::Clone, depth, flags, copy.ReleaseForOut());
    return copy;
}

HVNodePtr make_node(WStringRef name, WStringRef type)
{
    return HVNodePtr(name, type);
}

void CopyAttributes(const HVNodePtr& source, HVNodePtr& target)
{
    std::vector<std::byte> scratch;
    std::wstring names;
    HRX hr = GetAttributeNamesText(source, names);
    // No name at all and one empty name look the same here.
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

HRES GetAttributeNamesText(const HVNodePtr& node, std::wstring& names)
{
    return ReadNames(node, &IHVNode::GetAttributeNames, names);
}

HRES GetFlaggedAttributeNamesText(const HVNodePtr& node, std::wstring& names)
{
    return ReadNames(node, &IHVNode::GetFlaggedAttributeNames, names);
}
