#include "common/datalayer/nodefiles.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/paths.h"
#include "platform/files.h"

#include <algorithm>

namespace {

// Writes the text of a serializer to a file.
class NodeFileWriter {
public:
    NodeFileWriter(HANDLE file, int32_t serializationType, uint32_t options) : m_file(file)
    {
        HRX hr = CreateXMLNodeSerializer(serializationType, options, &Write, this, &m_serializer);
    }

    void WriteNodes(std::span<const HVNodePtr> nodes, int32_t depth)
    {
        for (const HVNodePtr& node : nodes) {
            IHVNode* const raw = node.Get();
            HRX hr = XMLNodeBatchCall(m_serializer.Get(), &raw, 1, depth);
        }
        HRX hr = XMLNodeSerializerFinish(m_serializer.Get());
    }

private:
    static HRESULT Write(const void* text, uint32_t size, void* context) noexcept
    {
        return InterfaceBody([&] {
            DWORD written = 0;
            HRX hr = WriteFile(static_cast<NodeFileWriter*>(context)->m_file, text, size, &written);
        });
    }

    HANDLE m_file;
    CComponentPtr<IHVNodeSerializer> m_serializer;
};

} // namespace

std::vector<HVNodePtr> ReadAllNodes(IHVNodeDeserializer* deserializer, uint32_t maximumCount)
{
    constexpr uint32_t batchSize = 10;
    std::vector<HVNodePtr> nodes;
    uint32_t read = batchSize;
    while (read == batchSize) {
        IHVNode* batch[batchSize];
        const uint32_t wanted = std::min(batchSize, maximumCount - uint32_t(nodes.size()));
        HRX hr = XMLNodeBatchCall(deserializer, batch, wanted, &read);
        for (uint32_t i = 0; i < read; ++i)
            nodes.emplace_back(batch[i], true);
    }
    return nodes;
}

std::vector<HVNodePtr> LoadNodesFromFile(const std::wstring& path, int32_t serializationType, uint32_t options)
{
    const FileHandle file(CreateFileW(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_DELETE, OPEN_EXISTING,
                                      FILE_ATTRIBUTE_NORMAL));
    CheckFileCall(file.IsValid(), path);
    char buffer[8192];
    const auto read = [&](const void*& text, uint32_t& size, bool& end) {
        HRX hr = ReadFile(file.Get(), buffer, sizeof(buffer), &size);
        text = buffer;
        end = size == 0;
    };
    try {
        return ReadAllNodes(ReaderCallbackBridge(serializationType, options, read).GetDeserializer());
    } catch (const HRX& error) {
        ThrowHR(ReportHRX(error, L": " + DisplayPath(path)));
    }
}

void SaveNodesToFile(const std::wstring& path, std::span<const HVNodePtr> nodes, int32_t serializationType,
                     uint32_t options, int32_t depth)
{
    const FileHandle file(CreateFileW(path.c_str(), GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_DELETE, CREATE_ALWAYS,
                                      FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT));
    CheckFileCall(file.IsValid(), path);
    NodeFileWriter(file.Get(), serializationType, options).WriteNodes(nodes, depth);
    HRX hr = FlushFileBuffers(file.Get());
}

ReaderCallbackBridge::ReaderCallbackBridge(int32_t serializationType, uint32_t options, Reader reader)
    : m_reader(std::move(reader))
{
    HRX hr = CreateXMLNodeDeserializer(serializationType, options, &Read, this, &m_deserializer);
}

HRESULT ReaderCallbackBridge::Read(const void** text, uint32_t* size, BOOL* end, void* context) noexcept
{
    return InterfaceBody([&] {
        bool last = false;
        static_cast<ReaderCallbackBridge*>(context)->m_reader(*text, *size, last);
        if (end)
            *end = last;
    });
}

MemoryNodeReader::MemoryNodeReader(int32_t serializationType, uint32_t options, std::string_view document)
    : ReaderCallbackBridge(serializationType, options, [document](const void*& text, uint32_t& size, bool& end) {
        text = document.data();
        size = uint32_t(document.size());
        end = true;
    })
{
}
