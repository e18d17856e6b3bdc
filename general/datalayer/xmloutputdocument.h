#pragma once
// Builds the text of an XML node document.

#include "general/datalayer/nodetreewriter.h"

#include <string>

class CXMLOutputDocument final : public INodeTreeSink {
public:
    explicit CXMLOutputDocument(uint32_t options); // NodeWriteOptions

    void BeginNode(std::wstring_view name, std::wstring_view type) override;
    void AddAttribute(std::wstring_view name, uint16_t textType, ValueBlob text, uint16_t storedType) override;
    void EndNode() override;

    // A position between two top-level nodes to which the document can be rolled back.
    struct Mark {
        size_t length;
        bool tagOpen;
    };
    Mark GetMark() const { return {m_text.size(), m_tagOpen}; }
    void ReturnTo(Mark mark);

    // Ends the document. ReturnTo opens it again.
    std::string_view Close();

private:
    void BeginElement(const char* name);
    void EndElement(const char* name);
    void WriteXmlAttribute(const char* name, std::string_view value);
    void WriteEscaped(std::string_view value, char quote);
    void BeginLine();
    void EndLine();

    uint32_t m_options;
    std::string m_text;
    size_t m_level = 0;
    bool m_tagOpen = false; // the last start tag is not closed yet: the element may be empty
};
