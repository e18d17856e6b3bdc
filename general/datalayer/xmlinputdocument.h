#pragma once
// A parsed XML node document, from which nodes are built one after the other.

#include "general/datalayer/hvnodeimpl.h"
#include "general/datalayer/xmlparser.h"

#include <string>

class CXMLInputDocument {
public:
    // Throws HVNODE_E_XML_SYNTAX or HVNODE_E_XML_FORMAT. `options`: NodeReadOptions.
    CXMLInputDocument(uint32_t options, std::string text);

    bool AtEnd() const { return !m_cursor; }
    // Returns the next top-level node. On failure the read position is unchanged.
    HVNodeImplPtr ReadNode();

private:
    using Element = rapidxml::xml_node<char>;
    using XmlAttribute = rapidxml::xml_attribute<char>;
    struct Value {
        uint16_t type;
        ValueBlob bytes;
    };

    HVNodeImplPtr ReadNode(const Element& element, const NodePathPtr& parentPath, int32_t level);
    HVNodeImplPtr CreateNode(const Element& element, const NodePathPtr& parentPath);
    Attribute ReadAttribute(const Element& element, std::wstring_view nodeType);
    static Value TextValue(const XmlAttribute& text);
    Value ReadList(const Element& element);
    Value BinaryValue(std::string_view text);
    uint16_t RestoreType(Value& value, uint16_t type, std::wstring_view nodeType);
    void ConvertTo(uint16_t type, Value& value);
    void ReportUnrestored(const Value& value, uint16_t type, std::wstring_view nodeType, const HRX& error);
    void CountMemory(size_t size);
    void CountScratch(size_t size);

    const uint32_t m_options;
    std::string m_text; // the parsed document points into it
    std::unique_ptr<rapidxml::xml_document<char>> m_document;
    const Element* m_cursor = nullptr;
    size_t m_memory = 0;  // bytes used so far by the nodes and the buffers below
    size_t m_scratch = 0; // the buffers' share
    size_t m_unrestoredValues = 0;
    // Reused for every node and attribute.
    std::wstring m_name;
    std::wstring m_wideText;
    uint64_t m_plainValue = 0;
    std::string m_list;
    std::vector<std::byte> m_conversion;
};
