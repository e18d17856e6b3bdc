#include "general/datalayer/xmlnodeserializer.h"

#include "common/errorhandling/errorhandling.h"
#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/xmloutputdocument.h"

#include <optional>

namespace {

class CXMLNodeSerializer : public CComponentObjectBase, public IHVNodeSerializer {
public:
    using InterfaceMap = Interfaces<IHVNodeSerializer>;

    CXMLNodeSerializer(uint32_t options, NodeTextWriteFn writer, void* context)
        : m_options(options)
        , m_writer(writer)
        , m_context(context)
        , m_document(std::in_place, options)
    {
    }

    HRESULT AddNode(IHVNode* const* nodes, uint32_t count, int32_t depth) override
    {
        return InterfaceBody([&] {
            CheckIsOpen();
            CheckPointerOrThrow(nodes);
            for (uint32_t i = 0; i < count; ++i)
                WriteNode(nodes[i], depth);
        });
    }

    HRESULT Finish() override
    {
        return InterfaceBody([&] {
            CheckIsOpen();
            const CXMLOutputDocument::Mark mark = m_document->GetMark();
            const std::string_view text = m_document->Close();
            const HRESULT result = text.size() <= UINT32_MAX ? m_writer(text.data(), uint32_t(text.size()), m_context)
                                                             : HRESULT_FROM_WIN32(ERROR_FILE_TOO_LARGE);
            if (FAILED(result))
                m_document->ReturnTo(mark);
            HRX hr = result;
            m_document.reset();
        });
    }

private:
    void CheckIsOpen() const
    {
        if (!m_document)
            ThrowHR(HVNODE_E_FINISHED);
    }

    // A node that cannot be written is rolled back, so the document stays well-formed.
    void WriteNode(IHVNode* node, int32_t depth)
    {
        CheckPointerOrThrow(node);
        const CXMLOutputDocument::Mark mark = m_document->GetMark();
        try {
            m_treeWriter.WriteNode(*m_document, node, depth, (m_options & WriteFullPathNames) != 0);
        } catch (...) {
            m_document->ReturnTo(mark);
            throw;
        }
    }

    const uint32_t m_options;
    const NodeTextWriteFn m_writer;
    void* const m_context;
    CNodeTreeWriter m_treeWriter;
    std::optional<CXMLOutputDocument> m_document; // reset once it is written
};

} // namespace

HRESULT CreateXMLNodeSerializer(int32_t serializationType, uint32_t options, NodeTextWriteFn writer, void* context,
                                IHVNodeSerializer** serializer) noexcept
{
    if (!writer || !serializer)
        return E_POINTER;
    return InterfaceBody([&] {
        HRESULT result = S_OK;
        *serializer = serializationType == XmlSerialization
                          ? CComponentObject<CXMLNodeSerializer>::Create(result, options, writer, context)
                          : nullptr;
    });
}

HRESULT XMLNodeBatchCall(IHVNodeSerializer* serializer, IHVNode* const* nodes, uint32_t count, int32_t depth) noexcept
{
    return serializer && nodes ? serializer->AddNode(nodes, count, depth) : E_POINTER;
}

HRESULT XMLNodeSerializerFinish(IHVNodeSerializer* serializer) noexcept
{
    return serializer ? serializer->Finish() : E_POINTER;
}
