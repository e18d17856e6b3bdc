#pragma once
// Parses untrusted XML text.

#include <cstddef>
#include <rapidxml/rapidxml.hpp>

// Limits for a document's text, its parse tree and its nodes. A short text can need many times its size in memory. A
// list of 65,000 fragments has 13 MB of text and takes 80 MB in the parser and 40 MB as nodes.
constexpr size_t MaximumXmlText = size_t(64) << 20;
constexpr size_t MaximumXmlMemory = size_t(256) << 20; // for the parser and for the nodes, each

// Parses in place: names and values of the document point into the text. Throws HVNODE_E_XML_SYNTAX with the parser's
// message, and HVNODE_E_XML_FORMAT for a document that is too large or nests too deep for this machine.
void ParseXml(char* text, rapidxml::xml_document<char>& document);
