#include "general/datalayer/nodedump.h"

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/globalsettings.h"
#include "common/helpers/componentptr.h"
#include "common/helpers/strings.h"
#include "general/datalayer/xmlnodeserializer.h"
#include "platform/text.h"

namespace {

// A malformed setting makes every dump throw, because the static's initialisation is retried each time.
const HiddenNodeAttributesMasker& GetMasker()
{
    static const HiddenNodeAttributesMasker masker(GetGlobalSetting(L"Logger", L"HiddenNodeTypeAttrs"));
    return masker;
}

HRESULT AppendText(const void* text, uint32_t size, void* context) noexcept
{
    return InterfaceBody([&] { static_cast<std::string*>(context)->append(static_cast<const char*>(text), size); });
}

// The element alone, without the document's root around it.
std::string_view WithoutRoot(std::string_view text)
{
    constexpr std::string_view start = "<nr>";
    constexpr std::string_view end = "</nr>";
    const auto cutEnd = [&](const char* characters) { text = text.substr(0, text.find_last_not_of(characters) + 1); };
    cutEnd(" \r\n\t");
    if (text.starts_with(start))
        text = text.substr(std::min(text.find_first_not_of("\r\n", start.size()), text.size()));
    if (text.ends_with(end)) {
        text.remove_suffix(end.size());
        cutEnd("\r\n");
    }
    return text;
}

} // namespace

HVNodeDump::HVNodeDump(const HVNodePtr& node, bool wholeSubtree)
    : m_depth(wholeSubtree ? AllNodeLevels : 0)
    , m_node(node ? GetMasker().Apply(node, m_depth) : node)
{
}

std::wstring HVNodeDump::ToString() const
{
    if (!m_node)
        return L"HVNode[<null>]";
    const std::string text = SerializeNodeToUtf8(m_node, XmlSerialization, WriteFullPathNames | WriteIndented, m_depth);
    return FormatText(L"HVNode[0x%p]:\r\n%s", m_node.Get(), WideFromUtf8(WithoutRoot(text)).c_str());
}

TextStream& operator<<(TextStream& stream, const HVNodeDump& dump)
{
    return stream << dump.ToString();
}

void HVNodeDumpToString(TextStream& stream, const HVNodePtr& node)
{
    stream << HVNodeDump(node);
}

bool IsHiddenAttribute(const std::wstring& nodeType, const std::wstring& name)
{
    return GetMasker().Hides(nodeType, name);
}

HiddenNodeAttributesMasker::HiddenNodeAttributesMasker(const std::wstring& rules)
{
    for (const std::wstring& rule : SplitString(rules, L";", SplitSkipEmpty)) {
        const std::vector<std::wstring> parts = SplitString(rule, L":", SplitSkipEmpty);
        if (parts.size() != 2)
            ThrowHR(E_INVALIDARG);
        for (const std::wstring& name : SplitString(parts[1], L",", SplitSkipEmpty))
            m_rules[Trim(parts[0])].insert(Trim(name));
    }
}

HVNodePtr HiddenNodeAttributesMasker::Apply(const HVNodePtr& node, int32_t depth) const
{
    if (m_rules.empty() || !HasHidden(node, depth))
        return node;
    HVNodePtr copy = node.Clone(depth);
    Hide(copy);
    return copy;
}

bool HiddenNodeAttributesMasker::Hides(const std::wstring& nodeType, const std::wstring& name) const
{
    const auto hasRule = [&](const std::wstring& type) {
        const auto rule = m_rules.find(type);
        return rule != m_rules.end() && rule->second.contains(name);
    };
    return hasRule(nodeType) || hasRule(L"*");
}

std::vector<std::wstring> HiddenNodeAttributesMasker::HiddenAttributes(const HVNodePtr& node) const
{
    std::vector<std::wstring> hidden;
    for (const std::wstring& type : {node.GetType(), std::wstring(L"*")}) {
        const auto rule = m_rules.find(type);
        if (rule == m_rules.end())
            continue;
        for (const std::wstring& name : rule->second)
            if (node.HasAttribute(name))
                hidden.push_back(name);
    }
    return hidden;
}

bool HiddenNodeAttributesMasker::HasHidden(const HVNodePtr& node, int32_t depth) const
{
    if (!HiddenAttributes(node).empty())
        return true;
    if (depth == 0)
        return false;
    for (const HVNodePtr& child : node.GetChildren())
        if (HasHidden(child, depth - 1))
            return true;
    return false;
}

void HiddenNodeAttributesMasker::Hide(HVNodePtr& node) const
{
    for (const std::wstring& name : HiddenAttributes(node))
        node.SetStringAttribute(name, L"********");
    node.ForEachChild([this](HVNodePtr& child) { Hide(child); });
}

std::string SerializeNodeToUtf8(const HVNodePtr& node, int32_t serializationType, uint32_t options, int32_t depth)
{
    std::string text;
    CComponentPtr<IHVNodeSerializer> serializer;
    HRX hr = CreateXMLNodeSerializer(serializationType, options, &AppendText, &text, &serializer);
    IHVNode* const raw = node.Get();
    hr = XMLNodeBatchCall(serializer.Get(), &raw, 1, depth);
    hr = XMLNodeSerializerFinish(serializer.Get());
    return text;
}
