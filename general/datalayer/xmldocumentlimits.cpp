#include "general/datalayer/xmldocumentlimits.h"

#include "common/errorhandling/results.h"
#include "general/datalayer/hvnode.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t MemoryPerElement = 160;
constexpr size_t MemoryPerXmlAttribute = 56;
constexpr size_t MemoryPerNode = 400;

// Inside a node's innermost list: the root, the nodes, an attribute and its item.
constexpr size_t MaximumElementDepth = size_t(MaximumNodeLevels) + 3;

constexpr bool IsSpace(char character)
{
    return character == ' ' || character == '\n' || character == '\r' || character == '\t';
}

constexpr bool EndsElementName(char character)
{
    return IsSpace(character) || character == '/' || character == '>' || character == '?' || character == 0;
}

constexpr bool EndsAttributeName(char character)
{
    return EndsElementName(character) || character == '<' || character == '=' || character == '!';
}

// Reads tag after tag. Every step answers false at an error or at the end of the text.
class XmlMeasurer {
public:
    explicit XmlMeasurer(const char* text) : m_start(text), m_position(text) {}

    XmlDocumentSize Measure()
    {
        while ((m_position = std::strchr(m_position, '<')) != nullptr && ReadTag(m_position + 1)) {
        }
        m_size.memory += MemoryPerXmlCharacter * (std::strlen(m_start));
        return m_size;
    }

private:
    bool ReadTag(const char* tag)
    {
        switch (*tag) {
        case '?':
            return SkipPast("?>", tag + 1);
        case '!':
            return ReadDeclaration(tag + 1);
        case '/':
            return ReadEndTag(tag + 1);
        default:
            return ReadStartTag(tag);
        }
    }

    bool SkipPast(const char* end, const char* from)
    {
        const char* found = std::strstr(from, end);
        m_position = found ? found + std::strlen(end) : nullptr;
        return found != nullptr;
    }

    bool ReadDeclaration(const char* text)
    {
        if (std::strncmp(text, "--", 2) == 0)
            return SkipPast("-->", text + 2);
        if (std::strncmp(text, "[CDATA[", 7) == 0)
            return SkipPast("]]>", text + 7);
        if (std::strncmp(text, "DOCTYPE", 7) == 0 && IsSpace(text[7]))
            return ReadDocumentType(text + 8);
        return SkipPast(">", text);
    }

    // It may hold declarations of its own in brackets.
    bool ReadDocumentType(const char* text)
    {
        int brackets = 0;
        for (; *text != 0 && (*text != '>' || brackets > 0); ++text)
            brackets += (*text == '[') - (*text == ']' && brackets > 0);
        m_position = text + 1;
        return *text != 0;
    }

    bool ReadEndTag(const char* text)
    {
        while (!EndsElementName(*text))
            ++text;
        while (IsSpace(*text))
            ++text;
        m_position = text + 1;
        if (*text != '>' || m_depth == 0)
            return false;
        --m_depth;
        return true;
    }

    bool ReadStartTag(const char* name)
    {
        const char* text = name;
        while (!EndsElementName(*text))
            ++text;
        m_size.memory += MemoryPerElement + (text - name == 1 && *name == 'n' ? MemoryPerNode : 0);
        m_size.depth = std::max(m_size.depth, m_depth + 1);
        while (IsSpace(*text))
            ++text;
        while (!EndsAttributeName(*text)) {
            text = SkipAttribute(text);
            if (!text)
                return false;
        }
        const bool empty = *text == '/';
        m_position = text + 1 + empty;
        m_depth += !empty;
        return text[empty] == '>';
    }

    const char* SkipAttribute(const char* text)
    {
        m_size.memory += MemoryPerXmlAttribute;
        while (!EndsAttributeName(*text))
            ++text;
        while (IsSpace(*text))
            ++text;
        if (*text++ != '=')
            return nullptr;
        while (IsSpace(*text))
            ++text;
        const char quote = *text;
        const char* end = quote == '"' || quote == '\'' ? std::strchr(text + 1, quote) : nullptr;
        if (!end)
            return nullptr;
        for (++end; IsSpace(*end);)
            ++end;
        return end;
    }

    const char* const m_start;
    const char* m_position;
    size_t m_depth = 0;
    XmlDocumentSize m_size;
};

} // namespace

XmlDocumentSize MeasureXmlDocument(const char* text)
{
    return XmlMeasurer(text).Measure();
}

void CheckXmlDocumentLimits(const char* text)
{
    const XmlDocumentSize size = MeasureXmlDocument(text);
    if (size.depth > MaximumElementDepth || size.memory > MaximumXmlMemory)
        ThrowHR(HVNODE_E_XML_FORMAT);
}
