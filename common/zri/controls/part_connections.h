#pragma once
// The connections between a control and the items and controls of its own layout.
//
// A copy of an item gets all connections of the original. For a control that is initialised already, these lead from
// the copy to the original's parts and from the copy's parts to the original. This class removes them:
//
//     copy->m_parts.copied_from(m_parts);                 // in clone()
//     m_parts.connect(button, L"onclick", this, L"Open"); // in on_init()

#include <memory>
#include <set>
#include <string>
#include <vector>

namespace ZRILibrary {

class PartConnections {
public:
    PartConnections() = default;
    PartConnections(const PartConnections&) = delete;
    PartConnections& operator=(const PartConnections&) = delete;
    ~PartConnections();

    void copied_from(const PartConnections& original) { m_relatives = original.m_relatives; }
    void connect(void* source, const std::wstring& signal, void* target, const std::wstring& slot);

private:
    struct Connection {
        void* source;
        std::wstring signal;
        void* target;
        std::wstring slot;
    };

    void separate_from(const Connection& foreign) const;

    std::vector<Connection> m_connections;
    // An original and its copies, each from its first connection on. Copies of a template have no relatives.
    std::shared_ptr<std::set<const PartConnections*>> m_relatives;
};

} // namespace ZRILibrary
