#pragma once
// The smart pointer through which the program uses nodes.
//
//     HVNodePtr fragment = make_node(L"1", L"Fragment");
//     fragment.SetStringAttribute(L"File", fileName);
//     const uint32_t size = fragment.GetULongAttributeOr(L"Size", 0);
//     list.ForEachChild([&](HVNodePtr& child) { ... });
//
// It owns one reference, or is empty. Failures throw HRX with the node's HRESULT. An empty pointer fails with
// E_POINTER, except that its name, type and attribute names are empty. Reads convert from the stored type; a value that
// cannot be converted throws HVNODE_E_CONVERSION even if a default is given. A pointer object is not thread-safe, but
// the node may be shared between threads.

#include "common/errorhandling/results.h"
#include "general/datalayer/guardednode.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A name argument of the data layer: a std::wstring, a literal or null. The characters must be NUL-terminated and
// outlive the call. The length is computed on demand.
class WStringRef {
public:
    WStringRef(std::nullptr_t) {}
    WStringRef(const wchar_t* characters, int32_t length = -1) : m_characters(characters), m_length(length) {}
    WStringRef(const std::wstring& text) : m_characters(text.c_str()), m_length(int32_t(text.size())) {}

    const wchar_t* Characters() const { return m_characters; }
    int32_t Length() const
    {
        if (m_length < 0)
            m_length = m_characters ? int32_t(std::wstring_view(m_characters).size()) : 0;
        return m_length;
    }

private:
    const wchar_t* m_characters = nullptr;
    mutable int32_t m_length = -1;
};

// A node path begins with a backslash. Null throws E_POINTER.
bool IsAbsoluteNodePath(WStringRef text);

class HVNodePtr {
public:
    HVNodePtr() = default;
    HVNodePtr(std::nullptr_t) {}
    HVNodePtr(IHVNode* node, bool attach = false); // with `attach`, takes over the caller's reference
    HVNodePtr(WStringRef name, WStringRef type);   // a new node; null: a generated name, no type
    HVNodePtr(const HVNodePtr& other);
    HVNodePtr(HVNodePtr&& other) noexcept;
    ~HVNodePtr();
    HVNodePtr& operator=(const HVNodePtr& other);
    HVNodePtr& operator=(HVNodePtr&& other) noexcept;

    void Assign(IHVNode* node);
    void Release();
    IHVNode** ReleaseForOut();       // for out-arguments: the pointer is emptied first and owns the result
    [[nodiscard]] IHVNode* Detach(); // the caller owns the reference
    IHVNode* Get() const { return m_node; }
    explicit operator bool() const { return m_node != nullptr; }
    bool operator==(const HVNodePtr& other) const { return m_node == other.m_node; }

    std::wstring GetName(NodeNameKind kind = NodeNameKind::OwnName) const;
    std::wstring GetFullPath() const { return GetName(NodeNameKind::FullPath); }
    std::wstring GetType() const;
    void SetName(NodeNameKind kind, WStringRef name);
    void SetType(WStringRef type);

    bool HasAttribute(WStringRef name) const { return HasAttribute(name, nullptr, nullptr); }
    bool HasAttribute(WStringRef name, uint16_t* storedType, uint32_t* size) const;

    // Return false and leave the value unchanged if the attribute is absent.
    bool TryGetLongAttribute(WStringRef name, int32_t& value) const;
    bool TryGetULongAttribute(WStringRef name, uint32_t& value) const;
    bool TryGetLongLongAttribute(WStringRef name, int64_t& value) const;
    bool TryGetULongLongAttribute(WStringRef name, uint64_t& value) const;
    bool TryGetBoolAttribute(WStringRef name, bool& value) const;
    bool TryGetGuidAttribute(WStringRef name, GUID& value) const;
    bool TryGetStringAttribute(WStringRef name, std::wstring& value) const; // the text is cleared if absent
    bool GetStringListAttribute(WStringRef name, std::vector<std::wstring>& values) const;
    bool GetLongListAttribute(WStringRef name, std::vector<int32_t>& values) const;

    // An absent attribute throws HVNODE_E_NOT_FOUND.
    int32_t GetLongAttribute(WStringRef name) const;
    uint32_t GetULongAttribute(WStringRef name) const;
    uint64_t GetULongLongAttribute(WStringRef name) const;
    bool GetBoolAttribute(WStringRef name) const;
    GUID GetGuidAttribute(WStringRef name) const;
    std::wstring GetStringAttribute(WStringRef name) const;

    // Return the default if the attribute is absent or has the type Empty.
    int32_t GetLongAttributeOr(WStringRef name, int32_t defaultValue) const;
    uint32_t GetULongAttributeOr(WStringRef name, uint32_t defaultValue) const;
    bool GetBoolAttributeOr(WStringRef name, bool defaultValue) const;
    std::wstring GetStringAttributeOrDefault(WStringRef name, std::wstring_view defaultValue) const;
    std::optional<uint64_t> GetOptionalULongLongAttribute(WStringRef name) const;

    void SetStringAttribute(WStringRef name, const wchar_t* text, int32_t length = -1);
    void SetStringAttribute(WStringRef name, const std::wstring& text);
    void SetLongAttribute(WStringRef name, int32_t value);
    void SetULongAttribute(WStringRef name, uint32_t value);
    void SetLongLongAttribute(WStringRef name, int64_t value);
    void SetULongLongAttribute(WStringRef name, uint64_t value);
    void SetBoolAttribute(WStringRef name, bool value);
    void SetGuidAttribute(WStringRef name, REFGUID value);
    void SetStringListAttribute(WStringRef name, const std::wstring* texts, size_t count);
    void SetLongListAttribute(WStringRef name, const int32_t* values, size_t count);

    // Values as bytes. `storedType` may be null; a requested type of 0 means as stored. Returns false if the attribute
    // is absent.
    bool GetRawAttribute(WStringRef name, std::vector<std::byte>& bytes, uint16_t* storedType) const;
    bool GetAttributeBytes(WStringRef name, uint16_t requestedType, std::vector<std::byte>& bytes,
                           uint16_t* storedType = nullptr) const;
    bool GetAttributeData(WStringRef name, uint16_t requestedType, std::vector<int32_t>& units,
                          uint16_t* storedType = nullptr) const; // rounded up to whole units
    bool TryGetTypedAttribute(WStringRef name, uint16_t requestedType, void* buffer, uint32_t bufferSize,
                              uint32_t* size = nullptr, uint16_t* storedType = nullptr) const;
    bool TryGetAttribute(WStringRef name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                         uint16_t* storedType) const;
    void SetAttributeRaw(WStringRef name, uint16_t valueType, const void* data, size_t size);

    void RemoveAttribute(WStringRef name, bool mustExist = false); // null: every attribute
    std::vector<std::wstring> GetAttributeNames() const;           // sorted, without empty names; never throws

    // Copies one attribute without conversion. If `changed` is given, an equal value is not written and sets it to
    // false.
    static void CopyAttributeIfChanged(const HVNodePtr& source, WStringRef sourceName, HVNodePtr& target,
                                       WStringRef targetName, std::vector<std::byte>& scratch, bool* changed = nullptr,
                                       bool mustExist = false);

    void AddChild(const HVNodePtr& child);
    void RemoveChild(const HVNodePtr& child);
    void RemoveAllChildren();
    uint32_t GetChildCount() const;
    // For a missing child these return an empty pointer, or throw if `mustExist` is set.
    HVNodePtr GetChildByIndex(uint32_t index, bool mustExist = false) const;
    HVNodePtr GetChild(WStringRef name, bool mustExist = false) const;
    std::vector<HVNodePtr> GetChildren() const;
    HVNodePtr GetParent() const;
    HVNodePtr Clone(int32_t depth = AllNodeLevels, uint32_t flags = 0) const;

    // The callback must not remove children: a later index would fail. Iterate over GetChildren() instead.
    template <class Callback>
    void ForEachChild(Callback&& callback) const
    {
        const uint32_t count = GetChildCount();
        for (uint32_t index = 0; index < count; ++index) {
            HVNodePtr child = GetChildByIndex(index, true);
            callback(child);
        }
    }

private:
    IHVNode* m_node = nullptr;
};

HVNodePtr make_node(WStringRef name, WStringRef type = nullptr);

// The target keeps attributes that the source lacks; ReplaceAttributes removes them.
void CopyAttributes(const HVNodePtr& source, HVNodePtr& target);
void ReplaceAttributes(const HVNodePtr& source, HVNodePtr& target);

bool AttributeValuesEqual(uint16_t type, const std::vector<std::byte>& bytes, uint16_t otherType,
                          const std::vector<std::byte>& otherBytes);

// The names, separated by NULs. These functions never throw.
HRES GetAttributeNamesText(const HVNodePtr& node, std::wstring& names);
HRES GetFlaggedAttributeNamesText(const HVNodePtr& node, std::wstring& names);
