#pragma once
// Errors as nodes, and whether two trees are the same: what the application's error state is made of.

#include "general/datalayer/hvnodeptr.h"

// A node of type "ErrorInfo" with the attributes ErrorCode and, for a failure, ErrorSerialized: the text that the log
// shows for it.
HVNodePtr ErrorToNode(const HRES& error, WStringRef name = nullptr);

// The full text of a failure of which only the code was returned. The thread's error object is taken for it.
std::wstring GetThreadErrorText(HRESULT code);

enum NodeCompareFlags : uint32_t {
    CompareWithoutTopName = 0x01, // with CompareByPosition no name counts at all
    CompareOwnNames = 0x02,       // instead of the full paths; below the top it is always so
    CompareWithoutChildren = 0x04,
    CompareAnyChildOrder = 0x08,
    CompareWithoutAttributes = 0x10,
    CompareTextsNoCase = 0x20,           // UTF-8 and wide texts are then the same kind of value
    CompareWithoutHashAttributes = 0x40, // those whose name begins with "#"
    CompareByPosition = 0x80,            // pairs children by their place instead of their name
};

bool NodesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeChildrenEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeAttributesEqual(const HVNodePtr& first, const HVNodePtr& second, uint32_t flags);
bool NodeAttributeEqual(const HVNodePtr& first, const HVNodePtr& second, WStringRef name, uint32_t flags);
