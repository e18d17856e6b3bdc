#include "general/datalayer/xmlnodedeserializer.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/xmlinputdocument.h"
#include "general/datalayer/xmlnodeserializer.h"

namespace {

class CXMLNodeDeserializer : public CComponentObjectBase, public IHVNodeDeserializer {
public:
    using InterfaceMap = Interfaces<IHVNodeDeserializer>;

    CXMLNodeDeserializer(uint32_t options, std::string text) : m_document(options, std::move(text)) {}

    HRESULT ReadNodes(IHVNode** nodes, uint32_t count, uint32_t* read) override
    {
        if (!nodes)
            return E_POINTER;
        return InterfaceBody([&] {
            std::vector<HVNodeImplPtr> batch;
            while (batch.size() < count && !m_document.AtEnd())
                batch.push_back(m_document.ReadNode());
            for (size_t i = 0; i < batch.size(); ++i)
                nodes[i] = batch[i].Detach();
            if (read)
                *read = uint32_t(batch.size());
        });
    }

private:
    CXMLInputDocument m_document;
};

std::string ReadText(NodeTextReadFn reader, void* context)
{
    std::string text;
    for (BOOL end = FALSE; !end;) {
        const void* piece = nullptr;
        uint32_t size = 0;
        HRX hr = reader(&piece, &size, &end, context);
        if (size > MaximumXmlText - text.size())
            ThrowHR(HVNODE_E_XML_FORMAT);
        text.append(static_cast<const char*>(piece), size);
    }
    return text;
}

} // namespace

HRESULT CreateXMLNodeDeserializer(int32_t serializationType, uint32_t options, NodeTextReadFn reader, void* context,
                                  IHVNodeDeserializer** deserializer) noexcept
{
    if (!reader || !deserializer)
        return E_POINTER;
    return InterfaceBody([&] {
        HRESULT result = S_OK;
        *deserializer = serializationType == XmlSerialization
                            ? CComponentObject<CXMLNodeDeserializer>::Create(result, options, ReadText(reader, context))
                            : nullptr;
    });
}

HRESULT XMLNodeBatchCall(IHVNodeDeserializer* deserializer, IHVNode** nodes, uint32_t count, uint32_t* read) noexcept
{
    return deserializer && nodes ? deserializer->ReadNodes(nodes, count, read) : E_POINTER;
}
