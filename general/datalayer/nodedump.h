#pragma once
// Nodes in log lines:
//
//     LOG(DBG, L"Config: " << HVNodeDump(configuration));
//
// The text is a header with the node's address and the node as indented XML. Values that the setting
// Logger/HiddenNodeTypeAttrs hides are shown as "********"; the node itself is never changed.

#include "common/errorhandling/textstream.h"
#include "general/datalayer/hvnodeptr.h"

#include <map>
#include <set>

class HVNodeDump {
public:
    // Throws when the setting is malformed; the log line then ends in "... (***EXCEPTION***)".
    explicit HVNodeDump(const HVNodePtr& node, bool wholeSubtree = true);
    explicit HVNodeDump(IHVNode* node, bool wholeSubtree = true) : HVNodeDump(HVNodePtr(node), wholeSubtree) {}

    std::wstring ToString() const;

private:
    int32_t m_depth;
    HVNodePtr m_node; // a copy if values were masked
};

TextStream& operator<<(TextStream& stream, const HVNodeDump& dump);
void HVNodeDumpToString(TextStream& stream, const HVNodePtr& node); // with its whole subtree

// For log lines that show a single value. Throws as HVNodeDump does.
bool IsHiddenAttribute(const std::wstring& nodeType, const std::wstring& name);

// Which attributes must not reach the log, by node type: "Profile: Alias, Remark; *: Memo". The type "*" is every node.
class HiddenNodeAttributesMasker {
public:
    explicit HiddenNodeAttributesMasker(const std::wstring& rules); // throws E_INVALIDARG

    // Returns a masked copy, or the node itself if nothing needs masking down to the given depth.
    HVNodePtr Apply(const HVNodePtr& node, int32_t depth) const;
    bool Hides(const std::wstring& nodeType, const std::wstring& name) const;

private:
    std::vector<std::wstring> HiddenAttributes(const HVNodePtr& node) const;
    bool HasHidden(const HVNodePtr& node, int32_t depth) const;
    void Hide(HVNodePtr& node) const;

    std::map<std::wstring, std::set<std::wstring>> m_rules;
};

// The node as a document of its own.
std::string SerializeNodeToUtf8(const HVNodePtr& node, int32_t serializationType, uint32_t options,
                                int32_t depth = AllNodeLevels);
