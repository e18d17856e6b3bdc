#include "general/datalayer/xmlinputdocument.h"

#include "common/errorhandling/errorhandling.h"
#include "general/datalayer/attributevalue.h"
#include "general/datalayer/xmldocumentlimits.h"
#include "general/datalayer/xmlnodedeserializer.h"
#include "platform/text.h"

struct CXMLInputDocument::Value {
    uint16_t type = HVValueType::Empty;
    const std::byte* data = nullptr;
    uint32_t size = 0;
};

namespace {

using XmlElement = rapidxml::xml_node<char>;
using XmlAttribute = rapidxml::xml_attribute<char>;

// Every name of the format is one letter, but for the root.
bool IsNamed(const rapidxml::xml_base<char>& item, char name)
{
    return item.name_size() == 1 && item.name()[0] == name;
}

const XmlAttribute* FindXmlAttribute(const XmlElement& element, char name)
{
    const XmlAttribute* attribute = element.first_attribute();
    while (attribute && !IsNamed(*attribute, name))
        attribute = attribute->next_attribute();
    return attribute;
}

std::wstring WideValue(const XmlAttribute& attribute)
{
    return WideFromUtf8({attribute.value(), attribute.value_size()});
}

uint16_t ParseType(const XmlAttribute& attribute)
{
    const std::wstring text = WideValue(attribute);
    TextNumberEnd end;
    const uint32_t type = TextToUInt32(text, 0, &end);
    if (end.length != text.size() || type > 0xFFFF)
        ThrowHR(E_INVALIDARG);
    return uint16_t(type);
}

} // namespace

CXMLInputDocument::CXMLInputDocument(uint32_t options, std::string text)
    : m_options(options)
    , m_text(std::move(text))
    , m_document(std::make_unique<rapidxml::xml_document<char>>())
{
    CheckXmlDocumentLimits(m_text.c_str());
    try {
        m_document->parse<rapidxml::parse_no_data_nodes | rapidxml::parse_no_element_values>(m_text.data());
    } catch (const rapidxml::parse_error& error) {
        const std::wstring details = L" (" + WideFromUtf8(error.what()) + L")";
        HRX hr = SetErrorInfoFromHResultWithText(HVNODE_E_XML_SYNTAX, details.c_str());
    }
    const Element* root = m_document->first_node();
    if (!root || std::string_view(root->name(), root->name_size()) != "nr")
        ThrowHR(HVNODE_E_XML_FORMAT);
    m_cursor = root->first_node();
}

HVNodePtr CXMLInputDocument::ReadNode()
{
    if (!IsNamed(*m_cursor, 'n'))
        ThrowHR(HVNODE_E_XML_FORMAT);
    HVNodePtr node = CreateNode(*m_cursor);
    ReadContents(*m_cursor, node);
    m_cursor = m_cursor->next_sibling();
    return node;
}

HVNodePtr CXMLInputDocument::CreateNode(const Element& element) const
{
    const XmlAttribute* name = FindXmlAttribute(element, 'n');
    const XmlAttribute* type = FindXmlAttribute(element, 't');
    const std::wstring nameText = name ? WideValue(*name) : std::wstring();
    const std::wstring typeText = type ? WideValue(*type) : std::wstring();
    return HVNodePtr(name ? nameText.c_str() : nullptr, type ? typeText.c_str() : nullptr);
}

// Children join their parent while they are still empty: joining passes the parent's path on to everything below.
void CXMLInputDocument::ReadContents(const Element& element, HVNodePtr& node)
{
    for (const Element* each = element.first_node(); each; each = each->next_sibling()) {
        if (IsNamed(*each, 'a')) {
            ReadAttribute(*each, node);
        } else if (IsNamed(*each, 'n')) {
            HVNodePtr child = CreateNode(*each);
            node.AddChild(child);
            ReadContents(*each, child);
        } else {
            ThrowHR(HVNODE_E_XML_FORMAT);
        }
    }
}

void CXMLInputDocument::ReadAttribute(const Element& element, HVNodePtr& node)
{
    const XmlAttribute* name = FindXmlAttribute(element, 'n');
    if (!name)
        ThrowHR(HVNODE_E_XML_FORMAT);
    const XmlAttribute* type = m_options & ReadWithoutTypes ? nullptr : FindXmlAttribute(element, 't');
    Value value = ReadValue(element);
    if (type)
        RestoreType(value, ParseType(*type));
    node.SetAttributeRaw(WideValue(*name), value.type, value.data, value.size);
}

CXMLInputDocument::Value CXMLInputDocument::ReadValue(const Element& element)
{
    // The parser has put a NUL behind each value.
    if (const XmlAttribute* value = FindXmlAttribute(element, 'v'))
        return {HVValueType::Utf8String, reinterpret_cast<const std::byte*>(value->value()),
                uint32_t(value->value_size() + 1)};
    m_list.clear();
    bool isList = false;
    for (const Element* item = element.first_node(); item; item = item->next_sibling()) {
        if (!IsNamed(*item, 'v'))
            continue;
        const XmlAttribute* value = FindXmlAttribute(*item, 'v');
        if (!value)
            ThrowHR(HVNODE_E_XML_FORMAT);
        m_list.append(value->value(), value->value_size() + 1);
        isList = true;
    }
    if (!isList)
        return {};
    return {HVValueType::ListOf(HVValueType::Utf8String), reinterpret_cast<const std::byte*>(m_list.data()),
            uint32_t(m_list.size())};
}

void CXMLInputDocument::RestoreType(Value& value, uint16_t type)
{
    try {
        ConvertValueInPlace(value.type, value.data, value.size, type, m_conversion);
    } catch (const HRX& error) {
        const bool isText = value.type == HVValueType::Utf8String;
        LOG(WARN,
            L"Cannot restore the original value type "
                << type << L" for value: '"
                << (isText ? std::string_view(reinterpret_cast<const char*>(value.data), value.size - 1) : "<n/a>")
                << L"' stored as type " << value.type << L": " << error);
        if (m_options & ReadTypesStrictly)
            throw;
        LOG(WARN, L"The value type left unchanged");
    }
}
