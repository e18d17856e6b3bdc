#pragma once
// The node: the unit of all structured data in the system. Configuration, layouts, package lists and progress files are
// trees of nodes with a name, a type name, typed attributes and ordered children with unique names.
//
// Code outside the data layer holds nodes through HVNodePtr (hvnodeptr.h). Each call is thread-safe, but a sequence of
// calls is not atomic. The order of the operations is a binary contract with other modules.

#include "general/componentslib/objectmodel/componentbase.h"

constexpr HRESULT HVNODE_E_INVALID_PATH = MakeResult(0x80040201);
constexpr HRESULT HVNODE_E_PARENT_PATH = MakeResult(0x80040202); // cannot set the parent path of a node with a parent
constexpr HRESULT HVNODE_E_VALUE_TYPE = MakeResult(0x80040203);  // no such value type
constexpr HRESULT HVNODE_E_CONVERSION = MakeResult(0x80040204);  // the value does not convert to the requested type
constexpr HRESULT HVNODE_E_HAS_PARENT = MakeResult(0x80040205);
constexpr HRESULT HVNODE_E_NAME_EXISTS = MakeResult(0x80040206);
constexpr HRESULT HVNODE_E_FINISHED = MakeResult(0x80040207); // the document has been written already
constexpr HRESULT HVNODE_E_XML_SYNTAX = MakeResult(0x80040208);
constexpr HRESULT HVNODE_E_XML_FORMAT = MakeResult(0x80040209);
// A missing attribute, child or index.
constexpr HRESULT HVNODE_E_NOT_FOUND = HRESULT_FROM_WIN32(ERROR_NOT_FOUND);
constexpr HRESULT HVNODE_E_SHORT_BUFFER = HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER);

// The types of attribute values; attributevalue.h describes how each is stored. ListOf(Int32) is a list of them.
namespace HVValueType {
constexpr uint16_t Empty = 0;
constexpr uint16_t Utf8String = 1;
constexpr uint16_t Utf16String = 2; // the system's wide text
constexpr uint16_t Int32 = 3;
constexpr uint16_t UInt32 = 4;
constexpr uint16_t Int64 = 5;
constexpr uint16_t UInt64 = 6;
constexpr uint16_t Bool = 7;
constexpr uint16_t Binary = 12;
constexpr uint16_t Guid = 13;
constexpr uint16_t ListFlag = 0x100;
constexpr uint16_t ListOf(uint16_t item)
{
    return item | ListFlag;
}
} // namespace HVValueType

enum class NodeNameKind : int32_t { OwnName = 0, ParentPath = 1, FullPath = 2 };

// A depth that reaches every level below a node.
constexpr int32_t AllNodeLevels = 0x7FFFFFFF;
// The nesting limit of documents and paths, which makes recursion over a tree safe.
constexpr int32_t MaximumNodeLevels = 1000;

// Texts are NUL-terminated. An operation that returns a text or list always stores the required length, in characters
// including every NUL. A null buffer only queries that length; a buffer that is too small fails with
// HVNODE_E_SHORT_BUFFER. The caller owns a reference to each returned node. A null required pointer fails with
// E_POINTER.
class IHVNode : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{F31ECCC1-DD32-41C6-9343-4B73D04F4CDB}"_guid;

    virtual HRESULT GetName(NodeNameKind kind, wchar_t* buffer, uint32_t* length) = 0;
    virtual HRESULT SetName(NodeNameKind kind, const wchar_t* name) = 0; // null: a generated name
    virtual HRESULT GetType(wchar_t* buffer, uint32_t* length) = 0;
    virtual HRESULT SetType(const wchar_t* type) = 0;

    virtual HRESULT SetAttribute(const wchar_t* name, uint16_t valueType, const void* data, uint32_t size) = 0;
    virtual HRESULT DeleteAttribute(const wchar_t* name) = 0; // null: every attribute
    // Converts to the requested type; with a null type, returns the value as stored. `size` is the buffer size on input
    // and the value size on output, in bytes. All arguments but the name may be null.
    virtual HRESULT GetAttribute(const wchar_t* name, const uint16_t* requestedType, void* buffer, uint32_t* size,
                                 uint16_t* storedType) = 0;
    virtual HRESULT GetAttributeNames(wchar_t* buffer, uint32_t* length) = 0; // sorted, each with its NUL
    // Setting an attribute flags it. A null name means all attributes when setting, and any attribute when querying.
    virtual HRESULT SetAttributeFlag(const wchar_t* name, BOOL set) = 0;
    virtual HRESULT GetAttributeFlag(const wchar_t* name, BOOL* set) = 0;
    virtual HRESULT GetFlaggedAttributeNames(wchar_t* buffer, uint32_t* length) = 0;

    virtual HRESULT AddChild(IHVNode* child) = 0;
    virtual HRESULT RemoveChild(IHVNode* child) = 0;
    virtual HRESULT RemoveChildByIndex(uint32_t index) = 0;
    virtual HRESULT GetChildCount(uint32_t* count) = 0;
    virtual HRESULT GetChildByIndex(uint32_t index, IHVNode** child) = 0;
    virtual HRESULT GetChildByName(const wchar_t* name, IHVNode** child) = 0;
    virtual HRESULT GetParent(IHVNode** parent) = 0; // null for a node without parent
    // The copy has no parent but keeps the path. Flag 1 copies the attributes immediately instead of sharing them.
    virtual HRESULT Clone(int32_t depth, uint32_t flags, IHVNode** copy) = 0;

protected:
    ~IHVNode() = default;
};

// If the name is an absolute path, it also sets the node's parent path. For a null name, a name is generated.
HRESULT CreateHVNode(const wchar_t* name, const wchar_t* type, IHVNode** node) noexcept;

constexpr GUID HVNodeComponentId = "{241114B3-31FE-400D-8F30-AEAB2A58D976}"_guid;
