#include "general/datalayer/xmlinputdocument.h"

#include "common/errorhandling/errorhandling.h"
#include "general/datalayer/nodedump.h"
#include "general/datalayer/vtconvblob.h"
#include "general/datalayer/xmlnodedeserializer.h"
#include "platform/text.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace {

using XmlElement = rapidxml::xml_node<char>;
using XmlAttribute = rapidxml::xml_attribute<char>;

// Estimated bytes for an empty node with a generated name.
constexpr size_t MemoryOfNode = 400;
// Besides its name and value, which have an allocation of their own.
constexpr size_t MemoryOfAttribute = sizeof(Attribute) + 16;
// Each name in a full path name becomes a record of its own.
constexpr size_t MemoryOfPathName = 48;

// Scratch bytes for each byte of a text being read: for a text that is kept unchanged, and for one that is widened or
// converted.
constexpr size_t ScratchOfPlainText = 2;
constexpr size_t ScratchOfConvertedText = 4 * sizeof(wchar_t);

// Limits for logging the values that cannot be converted to their type.
constexpr size_t ReportedValues = 100;
constexpr uint32_t ReportedLength = 200;

// Every name in the format is one letter, except the root's.
bool IsNamed(const rapidxml::xml_base<char>& item, char name)
{
    return item.name_size() == 1 && item.name()[0] == name;
}

// The XML attributes that an element may have. Of duplicates the first wins.
struct Fields {
    explicit Fields(const XmlElement& element)
    {
        for (const XmlAttribute* each = element.first_attribute(); each; each = each->next_attribute()) {
            if (!name && IsNamed(*each, 'n'))
                name = each;
            else if (!type && IsNamed(*each, 't'))
                type = each;
            else if (!value && IsNamed(*each, 'v'))
                value = each;
        }
    }

    const XmlAttribute* name = nullptr;
    const XmlAttribute* type = nullptr;
    const XmlAttribute* value = nullptr;
};

std::string_view TextOf(const XmlAttribute& attribute)
{
    return {attribute.value(), attribute.value_size()};
}

bool IsAscii(std::string_view text)
{
    uint8_t bits = 0;
    for (const char character : text)
        bits |= uint8_t(character);
    return bits < 0x80;
}

// Like WideFromUtf8, but reuses the buffer: a document has hundreds of thousands of short ASCII texts.
void AssignWide(std::wstring& wide, std::string_view text)
{
    if (!IsAscii(text)) {
        wide = WideFromUtf8(text);
        return;
    }
    wide.resize(text.size());
    std::copy(text.begin(), text.end(), wide.begin());
}

uint16_t ParseType(std::string_view text)
{
    uint32_t type = 0;
    const bool isPlain =
        text.size() < 5 && !text.starts_with('0') && std::from_chars(text.begin(), text.end(), type).ptr == text.end();
    if (isPlain)
        return uint16_t(type);
    const std::wstring wide = WideFromUtf8(text);
    TextNumberEnd end;
    type = TextToUInt32(wide, 0, &end);
    if (end.length != wide.size() || type > 0xFFFF)
        ThrowHR(E_INVALIDARG);
    return uint16_t(type);
}

} // namespace

CXMLInputDocument::CXMLInputDocument(uint32_t options, std::string text)
    : m_options(options)
    , m_text(std::move(text))
    , m_document(std::make_unique<rapidxml::xml_document<char>>())
{
    ParseXml(m_text.data(), *m_document);
    const Element* root = m_document->first_node();
    if (!root || std::string_view(root->name(), root->name_size()) != "nr")
        ThrowHR(HVNODE_E_XML_FORMAT);
    m_cursor = root->first_node();
}

HVNodeImplPtr CXMLInputDocument::ReadNode()
{
    HVNodeImplPtr node = ReadNode(*m_cursor, {}, 1);
    m_cursor = m_cursor->next_sibling();
    return node;
}

HVNodeImplPtr CXMLInputDocument::ReadNode(const Element& element, const NodePathPtr& parentPath, int32_t level)
{
    if (!IsNamed(element, 'n') || level > MaximumNodeLevels)
        ThrowHR(HVNODE_E_XML_FORMAT);
    HVNodeImplPtr node = CreateNode(element, parentPath);
    size_t attributeCount = 0;
    for (const Element* each = element.first_node(); each; each = each->next_sibling())
        attributeCount += IsNamed(*each, 'a');
    std::vector<Attribute> attributes;
    attributes.reserve(attributeCount);
    for (const Element* each = element.first_node(); each; each = each->next_sibling()) {
        if (IsNamed(*each, 'a'))
            attributes.push_back(ReadAttribute(*each, node->Type()));
        else
            HRX hr = node->AppendChild(ReadNode(*each, node->Path(), level + 1));
    }
    if (!attributes.empty())
        node->SetAttributes(std::move(attributes));
    return node;
}

HVNodeImplPtr CXMLInputDocument::CreateNode(const Element& element, const NodePathPtr& parentPath)
{
    const Fields fields(element);
    const std::string_view name = fields.name ? TextOf(*fields.name) : std::string_view();
    const std::string_view type = fields.type ? TextOf(*fields.type) : std::string_view();
    const size_t length = name.size() + type.size();
    const size_t pathNames = std::min<size_t>(std::ranges::count(name, '\\'), MaximumNodeLevels);
    CountScratch(length * ScratchOfConvertedText);
    CountMemory(MemoryOfNode + length * sizeof(wchar_t) + pathNames * MemoryOfPathName);
    AssignWide(m_name, name);
    AssignWide(m_wideText, type);
    HRESULT result = S_OK;
    return HVNodeImplPtr(CComponentObject<CHVNodeImpl>::Create(result, fields.name ? m_name.c_str() : nullptr,
                                                               m_wideText.c_str(), parentPath),
                         true);
}

Attribute CXMLInputDocument::ReadAttribute(const Element& element, std::wstring_view nodeType)
{
    const Fields fields(element);
    if (!fields.name)
        ThrowHR(HVNODE_E_XML_FORMAT);
    Value value = fields.value ? TextValue(*fields.value) : ReadList(element);
    const size_t converted =
        fields.name->value_size() + (fields.type ? fields.type->value_size() + value.bytes.size : 0);
    CountScratch(converted * ScratchOfConvertedText + value.bytes.size * ScratchOfPlainText);
    AssignWide(m_name, fields.name->value()); // a name ends at its first NUL
    uint16_t type = value.type;
    if (fields.type && !(m_options & ReadWithoutTypes)) {
        type = ParseType(TextOf(*fields.type));
        // By far the most common case: the text is stored without conversion.
        const bool isPlainWideText = type == HVValueType::Utf16String && fields.value && IsAscii(TextOf(*fields.value));
        if (!isPlainWideText)
            type = RestoreType(value, type, nodeType);
    }
    CountMemory(MemoryOfAttribute + m_name.size() * sizeof(wchar_t) + value.bytes.size);
    return {m_name, type, value.type, value.bytes};
}

// Returns the resulting type of the value.
uint16_t CXMLInputDocument::RestoreType(Value& value, uint16_t type, std::wstring_view nodeType)
{
    try {
        ConvertTo(type, value);
    } catch (const HRX& error) {
        ReportUnrestored(value, type, nodeType, error);
        if (m_options & ReadTypesStrictly)
            throw;
    }
    return value.type;
}

// The parser has terminated each value with a NUL.
CXMLInputDocument::Value CXMLInputDocument::TextValue(const XmlAttribute& text)
{
    return {HVValueType::Utf8String,
            {reinterpret_cast<const std::byte*>(text.value()), uint32_t(text.value_size() + 1)}};
}

// A list without items becomes a value of the type Empty.
CXMLInputDocument::Value CXMLInputDocument::ReadList(const Element& element)
{
    m_list.clear();
    for (const Element* item = element.first_node(); item; item = item->next_sibling()) {
        if (!IsNamed(*item, 'v'))
            continue;
        const Fields fields(*item);
        if (!fields.value)
            ThrowHR(HVNODE_E_XML_FORMAT);
        m_list.append(fields.value->value(), fields.value->value_size() + 1);
    }
    if (m_list.empty())
        return {HVValueType::Empty, {}};
    return {HVValueType::ListOf(HVValueType::Utf8String),
            {reinterpret_cast<const std::byte*>(m_list.data()), uint32_t(m_list.size())}};
}

// Avoids ConvertValue, which logs every text that fails to decode.
CXMLInputDocument::Value CXMLInputDocument::BinaryValue(std::string_view text)
{
    try {
        StringToBinary(text, m_conversion);
    } catch (const HRX&) {
        ThrowHR(HVNODE_E_CONVERSION);
    }
    return {HVValueType::Binary, {m_conversion.data(), uint32_t(m_conversion.size())}};
}

void CXMLInputDocument::ConvertTo(uint16_t type, Value& value)
{
    const bool isText = value.type == HVValueType::Utf8String;
    const std::string_view text(reinterpret_cast<const char*>(value.bytes.data), isText ? value.bytes.size - 1 : 0);
    if (const uint32_t size = isText ? ParsePlainText(text, type, m_plainValue) : 0) {
        value = {type, {reinterpret_cast<const std::byte*>(&m_plainValue), size}};
        return;
    }
    if (isText && type == HVValueType::Binary)
        value = BinaryValue(text);
    else
        ConvertValueInPlace(value.type, value.bytes.data, value.bytes.size, type, m_conversion);
}

void CXMLInputDocument::ReportUnrestored(const Value& value, uint16_t type, std::wstring_view nodeType,
                                         const HRX& error)
{
    if (m_unrestoredValues++ >= ReportedValues) // limited, or a document could flood the log
        return;
    const auto shown = [&]() -> std::string_view {
        if (IsHiddenAttribute(std::wstring(nodeType), m_name))
            return "********";
        if (value.type != HVValueType::Utf8String)
            return "<n/a>";
        return {reinterpret_cast<const char*>(value.bytes.data), std::min(value.bytes.size - 1, ReportedLength)};
    };
    LOG(WARN, L"Cannot restore the original value type " << type << L" for value: '" << shown() << L"' stored as type "
                                                         << value.type << L": " << error);
    if (!(m_options & ReadTypesStrictly))
        LOG(WARN, L"The value type left unchanged");
}

// Enforces the memory limit: a short document can create many nodes.
void CXMLInputDocument::CountMemory(size_t size)
{
    m_memory += size;
    if (m_memory > MaximumXmlMemory)
        ThrowHR(HVNODE_E_XML_FORMAT);
}

// The buffers are reused and keep their size, so only their growth counts.
void CXMLInputDocument::CountScratch(size_t size)
{
    if (size > m_scratch)
        CountMemory(size - std::exchange(m_scratch, size));
}
