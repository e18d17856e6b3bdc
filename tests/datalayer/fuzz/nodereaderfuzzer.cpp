// Feeds the node reader with documents that a fuzzer invents. What can be read must come back the same when it is
// written and read again.

#include "common/datalayer/nodefiles.h"
#include "general/datalayer/errornodes.h"
#include "platform/environment.h"

#include <cstdlib>

namespace {

std::string Write(const std::vector<HVNodePtr>& nodes)
{
    std::string document;
    CComponentPtr<IHVNodeSerializer> serializer;
    HRX hr = CreateXMLNodeSerializer(
        XmlSerialization, WriteFullPathNames,
        [](const void* text, uint32_t size, void* context) {
            static_cast<std::string*>(context)->assign(static_cast<const char*>(text), size);
            return S_OK;
        },
        &document, &serializer);
    for (const HVNodePtr& node : nodes) {
        IHVNode* const raw = node.Get();
        hr = XMLNodeBatchCall(serializer.Get(), &raw, 1, AllNodeLevels);
    }
    hr = XMLNodeSerializerFinish(serializer.Get());
    return document;
}

std::vector<HVNodePtr> Read(std::string_view document, uint32_t options)
{
    return ReadAllNodes(MemoryNodeReader(XmlSerialization, options, document).GetDeserializer());
}

// A node without a name gets a new one with every reading.
void NameAll(HVNodePtr& node)
{
    if (node.GetName().empty())
        node.SetName(NodeNameKind::OwnName, nullptr);
    node.ForEachChild(&NameAll);
}

} // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    SetEnvironmentVariableW(L"GS_Logger_MaxSeverity", L"NONE");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size == 0)
        return 0;
    const uint32_t options = data[0] % 2 ? uint32_t(ReadTypesStrictly) : 0;
    std::vector<HVNodePtr> nodes;
    try {
        nodes = Read({reinterpret_cast<const char*>(data + 1), size - 1}, options);
    } catch (const HRX&) {
        return 0;
    }
    for (HVNodePtr& node : nodes)
        NameAll(node);
    const std::vector<HVNodePtr> again = Read(Write(nodes), ReadTypesStrictly);
    if (again.size() != nodes.size())
        std::abort();
    for (size_t i = 0; i < nodes.size(); ++i)
        if (!NodesEqual(nodes[i], again[i], 0))
            std::abort();
    return 0;
}
