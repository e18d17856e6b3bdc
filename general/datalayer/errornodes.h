#pragma once
// Errors as nodes, and tree comparison. The application's error state is built on both.

#include "general/datalayer/hvnodeptr.h"

// A node of type "ErrorInfo" with the attributes ErrorCode and, for a failure, ErrorSerialized: the text that the log
// shows for it.
HVNodePtr ErrorToNode(const HRES& error, WStringRef name = nullptr);

// Returns the full text for a failure code. Consumes the thread's error object.
std::wstring GetThreadErrorText(HRESULT code);

enum NodeCompareFlags : uint32_t {
    CompareWithoutTopName = 0x01, // with CompareByPosition, all names are ignored
    CompareOwnNames = 0x02,       // instead of full paths; children are always compared this way
    CompareWithoutChildren = 0x04,
    CompareAnyChildOrder = 0x08,
    CompareWithoutAttributes = 0x10,
    CompareTextsNoCase = 0x20,           // UTF-8 and wide texts are then the same kind of value
    CompareWithoutHashAttributes = 0x40, // ignores attributes whose name begins with "#"
    CompareByPosition = 0x80,            // pairs children by position instead of by name
};

bool NodesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeChildrenEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeAttributesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeAttributeEqual(const HVNodePtr& first, const HVNodePtr& second, WStringRef name, uint32_t flags);
