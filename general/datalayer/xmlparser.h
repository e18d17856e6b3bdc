#pragma once
// Parses XML text from strangers.

#include <cstddef>
#include <rapidxml/rapidxml.hpp>

// The longest text that is worth parsing. What a document makes of it is limited as well, because a short text can ask
// for many times its size.
constexpr size_t MaximumXmlText = size_t(256) << 20;

// Parses in place: names and values of the document point into the text. Throws HVNODE_E_XML_SYNTAX with the parser's
// message, and HVNODE_E_XML_FORMAT for a document that is too large or nests too deep for this machine.
void ParseXml(char* text, rapidxml::xml_document<char>& document);
