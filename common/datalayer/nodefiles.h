#pragma once
// Reads node trees from files and memory, and writes them to files. Everything here throws HRX, with the text of the
// failure at its origin.

#include "common/helpers/componentptr.h"
#include "general/datalayer/hvnodeptr.h"
#include "general/datalayer/xmlnodedeserializer.h"
#include "general/datalayer/xmlnodeserializer.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// `maximumCount` limits how many of the document's remaining nodes are read.
std::vector<HVNodePtr> ReadAllNodes(IHVNodeDeserializer* deserializer, uint32_t maximumCount = UINT32_MAX);

// The error names the file.
std::vector<HVNodePtr> LoadNodesFromFile(const std::wstring& path, int32_t serializationType = XmlSerialization,
                                         uint32_t options = 0); // NodeReadOptions

// Blocks until the data is on disk. Overwrites an existing file in place; to keep the old content safe, the caller
// writes to another file and then replaces it. Fails if the path is a link.
void SaveNodesToFile(const std::wstring& path, std::span<const HVNodePtr> nodes,
                     int32_t serializationType = XmlSerialization,
                     uint32_t options = WriteFullPathNames | WriteIndented, int32_t depth = AllNodeLevels);

// Adapts a function object as the read callback of a deserializer. The constructor rethrows its exceptions.
class ReaderCallbackBridge {
public:
    // Provides the next chunk of text, which must stay valid until the next call, and sets `end` for the last chunk.
    using Reader = std::function<void(const void*& text, uint32_t& size, bool& end)>;

    ReaderCallbackBridge(int32_t serializationType, uint32_t options, Reader reader);
    ReaderCallbackBridge(const ReaderCallbackBridge&) = delete;
    ReaderCallbackBridge& operator=(const ReaderCallbackBridge&) = delete;

    IHVNodeDeserializer* GetDeserializer() const { return m_deserializer.Get(); }

private:
    static HRESULT Read(const void** text, uint32_t* size, BOOL* end, void* context) noexcept;

    Reader m_reader;
    CComponentPtr<IHVNodeDeserializer> m_deserializer;
};

// Reads a document from memory.
class MemoryNodeReader : public ReaderCallbackBridge {
public:
    MemoryNodeReader(int32_t serializationType, uint32_t options, std::string_view document);
};
