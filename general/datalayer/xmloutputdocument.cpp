#include "general/datalayer/xmloutputdocument.h"

#include "general/datalayer/xmlnodeserializer.h"
#include "platform/text.h"

#include <charconv>

namespace {

constexpr bool NeedsEscape(char character, char quote)
{
    return uint8_t(character) < 0x20 || character == '&' || character == '<' || character == '>' ||
           (character == '\'' && quote == '\'');
}

} // namespace

CXMLOutputDocument::CXMLOutputDocument(uint32_t options) : m_options(options)
{
    m_text.reserve(1024);
    if (m_options & WriteByteOrderMark)
        m_text += "\xEF\xBB\xBF";
    BeginElement("nr");
}

void CXMLOutputDocument::BeginNode(std::wstring_view name, std::wstring_view type)
{
    BeginElement("n");
    if (!name.empty())
        WriteXmlAttribute("n", Utf8FromWide(name));
    if (!type.empty())
        WriteXmlAttribute("t", Utf8FromWide(type));
}

void CXMLOutputDocument::EndNode()
{
    EndElement("n");
}

void CXMLOutputDocument::AddAttribute(std::wstring_view name, uint16_t textType, ValueBlob text, uint16_t storedType)
{
    BeginElement("a");
    WriteXmlAttribute("n", Utf8FromWide(name));
    const bool isPlain = storedType == HVValueType::Empty || storedType == HVValueType::Utf8String;
    if (!isPlain && !(m_options & WriteWithoutTypes)) {
        char digits[8];
        const auto end = std::to_chars(digits, std::end(digits), storedType).ptr;
        WriteXmlAttribute("t", {digits, end});
    }
    std::string_view rest(reinterpret_cast<const char*>(text.data), text.size);
    if (textType & HVValueType::ListFlag) {
        while (!rest.empty()) {
            const size_t length = rest.find('\0');
            BeginElement("v");
            WriteXmlAttribute("v", rest.substr(0, length));
            EndElement("v");
            rest.remove_prefix(length + 1);
        }
    } else if (storedType != HVValueType::Empty) {
        WriteXmlAttribute("v", rest.substr(0, rest.size() - 1));
    }
    EndElement("a");
}

void CXMLOutputDocument::ReturnTo(Mark mark)
{
    m_text.resize(mark.length);
    m_tagOpen = mark.tagOpen;
    m_level = 1;
}

std::string_view CXMLOutputDocument::Close()
{
    EndElement("nr");
    EndLine();
    return m_text;
}

void CXMLOutputDocument::BeginElement(const char* name)
{
    if (m_tagOpen) {
        m_text += '>';
        EndLine();
    }
    BeginLine();
    (m_text += '<') += name;
    m_tagOpen = true;
    ++m_level;
}

void CXMLOutputDocument::EndElement(const char* name)
{
    --m_level;
    if (m_tagOpen) {
        m_text += "/>";
    } else {
        BeginLine();
        ((m_text += "</") += name) += '>';
    }
    m_tagOpen = false;
    EndLine();
}

void CXMLOutputDocument::WriteXmlAttribute(const char* name, std::string_view value)
{
    const char quote = value.find('"') == std::string_view::npos ? '"' : '\'';
    (((m_text += ' ') += name) += '=') += quote;
    WriteEscaped(value, quote);
    m_text += quote;
}

void CXMLOutputDocument::WriteEscaped(std::string_view value, char quote)
{
    size_t written = 0;
    for (size_t i = 0; i < value.size(); ++i) {
        const char character = value[i];
        if (!NeedsEscape(character, quote))
            continue;
        m_text += value.substr(written, i - written);
        written = i + 1;
        switch (character) {
        case '&':
            m_text += "&amp;";
            break;
        case '<':
            m_text += "&lt;";
            break;
        case '>':
            m_text += "&gt;";
            break;
        case '\'':
            m_text += "&apos;";
            break;
        default:
            m_text += "&#x";
            m_text += character < 0x10 ? '0' : '1';
            m_text += "0123456789ABCDEF"[character & 0xF];
            m_text += ';';
        }
    }
    m_text += value.substr(written);
}

void CXMLOutputDocument::BeginLine()
{
    if (m_options & WriteIndented)
        m_text.append(m_level, '\t');
}

void CXMLOutputDocument::EndLine()
{
    if (m_options & WriteIndented)
        m_text += "\r\n";
}
