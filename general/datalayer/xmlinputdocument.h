#pragma once
// A parsed XML node document, from which nodes are built one after the other.

#include "general/datalayer/hvnodeptr.h"

#include <memory>
#include <rapidxml/rapidxml.hpp>
#include <string>

class CXMLInputDocument {
public:
    // Throws HVNODE_E_XML_SYNTAX or HVNODE_E_XML_FORMAT. `options`: NodeReadOptions.
    CXMLInputDocument(uint32_t options, std::string text);

    bool AtEnd() const { return !m_cursor; }
    // The next top-level node. A failure leaves the document where it was.
    HVNodePtr ReadNode();

private:
    using Element = rapidxml::xml_node<char>;
    struct Value;

    HVNodePtr CreateNode(const Element& element) const;
    void ReadContents(const Element& element, HVNodePtr& node);
    void ReadAttribute(const Element& element, HVNodePtr& node);
    Value ReadValue(const Element& element);
    void RestoreType(Value& value, uint16_t type);

    const uint32_t m_options;
    std::string m_text; // the parsed document points into it
    std::unique_ptr<rapidxml::xml_document<char>> m_document;
    const Element* m_cursor = nullptr;
    // Used again for every value.
    std::string m_list;
    std::vector<std::byte> m_conversion;
};
