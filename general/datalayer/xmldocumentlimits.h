#pragma once
// What a stranger's document may ask of this machine.
//
// The parser and the code behind it recurse into elements and keep every element in memory, so the text is measured
// before the parser sees it. Measuring cuts the text into tags exactly as the parser does, up to its first error.

#include <cstddef>

// Roughly what parsing the document and building its nodes takes, and how deep its elements nest.
struct XmlDocumentSize {
    size_t memory = 0;
    size_t depth = 0;
};
XmlDocumentSize MeasureXmlDocument(const char* text);

// Text alone takes several times its length: it is also kept as wide text.
constexpr size_t MaximumXmlMemory = size_t(1) << 30;
constexpr size_t MemoryPerXmlCharacter = 5;

// Throws HVNODE_E_XML_FORMAT.
void CheckXmlDocumentLimits(const char* text);
