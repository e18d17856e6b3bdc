#include "common/zri/controls/part_connections.h"

#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "common/zri/zri_signals_graph.h"

namespace ZRILibrary {

PartConnections::~PartConnections()
{
    if (m_relatives)
        m_relatives->erase(this);
}

void PartConnections::connect(void* source, const std::wstring& signal, void* target, const std::wstring& slot)
{
    if (!m_relatives)
        m_relatives = std::make_shared<std::set<const PartConnections*>>();
    m_relatives->insert(this);

    const Connection connection{source, signal, target, slot};
    for (const PartConnections* const relative : *m_relatives) {
        if (relative != this)
            relative->separate_from(connection);
    }
    m_connections.push_back(connection);
    connect_signal(source, signal, target, slot);
}

// Removes the connections that join one end of `foreign` with the other end of its counterpart here.
void PartConnections::separate_from(const Connection& foreign) const
{
    SignalGraph* const graph = signal_graph();
    for (const Connection& own : m_connections) {
        if (graph && own.signal == foreign.signal && own.slot == foreign.slot) {
            graph->disconnect(own.source, own.signal, foreign.target, own.slot);
            graph->disconnect(foreign.source, own.signal, own.target, own.slot);
        }
    }
}

} // namespace ZRILibrary
