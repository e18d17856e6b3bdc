#include "common/zri/zri_signals_graph.h"

#include "common/errorhandling/errorhandling.h"

#include <algorithm>

SignalGraph::Vertex* SignalGraph::Find(void* object, const std::wstring& name) const
{
    const auto vertices = m_objects.find(object);
    if (vertices == m_objects.end())
        return nullptr;
    const auto vertex = vertices->second.find(name);
    return vertex == vertices->second.end() ? nullptr : vertex->second.get();
}

SignalGraph::Vertex& SignalGraph::FindOrAdd(void* object, const std::wstring& name)
{
    std::unique_ptr<Vertex>& vertex = m_objects[object][name];
    if (!vertex) {
        vertex = std::make_unique<Vertex>();
        vertex->options.name = name;
        vertex->options.target = object;
    }
    return *vertex;
}

void SignalGraph::Connect(Vertex& source, Vertex& target)
{
    if (&source != &target && target.sources.insert(&source).second)
        source.targets.push_back(&target);
}

void SignalGraph::connect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName)
{
    std::lock_guard lock(m_mutex);
    Connect(FindOrAdd(source, signalName), FindOrAdd(target, targetName));
}

void SignalGraph::disconnect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName)
{
    std::lock_guard lock(m_mutex);
    Vertex* const from = Find(source, signalName);
    Vertex* const to = Find(target, targetName);
    if (from && to && to->sources.erase(from))
        std::erase(from->targets, to);
}

bool SignalGraph::set_signal_options(void* object, const std::wstring& name, bool post, bool send, LONG timeOut)
{
    {
        std::lock_guard lock(m_mutex);
        if (Vertex* const vertex = Find(object, name)) {
            vertex->options.post = post;
            vertex->options.send = send;
            vertex->options.time_out = timeOut;
            return true;
        }
    }
    LOG(WARN, L"ZRI: non existent signal: " << name);
    return false;
}

bool SignalGraph::set_signal_disabled(void* object, const std::wstring& name, bool disabled)
{
    {
        std::lock_guard lock(m_mutex);
        if (Vertex* const vertex = Find(object, name)) {
            vertex->options.disabled = disabled;
            return true;
        }
    }
    LOG(WARN, L"ZRI: non existent signal: " << name);
    return false;
}

bool SignalGraph::signal_exists(void* object, const std::wstring& name) const
{
    std::lock_guard lock(m_mutex);
    return Find(object, name) != nullptr;
}

bool SignalGraph::remove_object(void* object)
{
    std::lock_guard lock(m_mutex);
    const auto vertices = m_objects.find(object);
    if (vertices == m_objects.end())
        return false;
    for (auto& [name, vertex] : vertices->second) {
        for (Vertex* source : vertex->sources)
            std::erase(source->targets, vertex.get());
        for (Vertex* target : vertex->targets)
            target->sources.erase(vertex.get());
    }
    m_objects.erase(vertices);
    return true;
}

void SignalGraph::copy_object(void* from, void* to)
{
    std::lock_guard lock(m_mutex);
    const auto vertices = m_objects.find(from);
    if (from == to || vertices == m_objects.end())
        return;
    std::vector<Vertex*> originals;
    for (auto& [name, vertex] : vertices->second)
        originals.push_back(vertex.get());
    const auto twin = [&](Vertex* vertex) -> Vertex& {
        return vertex->options.target == from ? *Find(to, vertex->options.name) : *vertex;
    };
    for (Vertex* original : originals) {
        if (Find(to, original->options.name))
            continue;
        Vertex& copy = FindOrAdd(to, original->options.name);
        copy.options = original->options;
        copy.options.target = to;
        copy.options.disabled = false;
    }
    // All the targets first: they keep the order of connection.
    for (Vertex* original : originals)
        for (size_t i = 0, count = original->targets.size(); i < count; ++i)
            Connect(twin(original), twin(original->targets[i]));
    for (Vertex* original : originals)
        for (Vertex* source : std::vector(original->sources.begin(), original->sources.end()))
            if (source->options.target != from)
                Connect(*source, twin(original));
}

void SignalGraph::replace_object(void* from, void* to)
{
    if (from == to)
        return;
    remove_object(to);
    copy_object(from, to);
}

void SignalGraph::clear()
{
    std::lock_guard lock(m_mutex);
    m_objects.clear();
}

HVNodePtr SignalGraph::call_graph(void* object, const std::wstring& name) const
{
    std::lock_guard lock(m_mutex);
    const Vertex* const vertex = Find(object, name);
    std::vector<const Vertex*> path;
    return vertex ? MakeTree(*vertex, 0, path) : HVNodePtr();
}

HVNodePtr SignalGraph::MakeTree(const Vertex& vertex, size_t index, std::vector<const Vertex*>& path)
{
    HVNodePtr node = make_call_graph_node(vertex.options, index);
    path.push_back(&vertex);
    for (size_t i = 0; i < vertex.targets.size(); ++i)
        if (std::ranges::find(path, vertex.targets[i]) == path.end())
            node.AddChild(MakeTree(*vertex.targets[i], i, path));
    path.pop_back();
    return node;
}

HVNodePtr make_call_graph_node(const SignalOptions& options, size_t index)
{
    HVNodePtr node = make_node(std::to_wstring(index));
    node.SetStringAttribute(L"name", options.name);
    node.SetULongLongAttribute(L"target", reinterpret_cast<uintptr_t>(options.target));
    if (options.post)
        node.SetLongAttribute(L"post", 1);
    if (options.send)
        node.SetLongAttribute(L"send", 1);
    if (options.time_out)
        node.SetULongAttribute(L"time_out", uint32_t(options.time_out));
    if (options.disabled)
        node.SetLongAttribute(L"disabled", 1);
    return node;
}

SignalOptions read_signal_options(const HVNodePtr& vertex)
{
    SignalOptions options;
    options.name = vertex.GetStringAttribute(L"name");
    options.target = reinterpret_cast<void*>(uintptr_t(vertex.GetULongLongAttribute(L"target")));
    options.post = vertex.GetLongAttributeOr(L"post", 0) != 0;
    options.send = vertex.GetLongAttributeOr(L"send", 0) != 0;
    options.time_out = vertex.GetLongAttributeOr(L"time_out", 0);
    options.disabled = vertex.GetLongAttributeOr(L"disabled", 0) != 0;
    return options;
}
