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

void SignalGraph::connect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName,
                          const SignalParamsList& arguments)
{
    SignalParamsList replaced;
    std::lock_guard lock(m_mutex);
    Vertex& signal = FindOrAdd(source, signalName);
    replaced = signal.arguments;
    replace_same_types(signal.arguments, arguments);
    Connect(signal, FindOrAdd(target, targetName));
}

void SignalGraph::disconnect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName)
{
    std::lock_guard lock(m_mutex);
    Vertex* const from = Find(source, signalName);
    Vertex* const to = Find(target, targetName);
    if (from && to && to->sources.erase(from))
        std::erase(from->targets, to);
}

template <class Change>
bool SignalGraph::ChangeOptions(void* object, const std::wstring& name, Change&& change)
{
    {
        std::lock_guard lock(m_mutex);
        if (Vertex* const vertex = Find(object, name)) {
            change(vertex->options);
            return true;
        }
    }
    LOG(WARN, L"ZRI: non existent signal: " << name);
    return false;
}

bool SignalGraph::set_signal_options(void* object, const std::wstring& name, bool post, bool send, LONG timeOut)
{
    return ChangeOptions(object, name, [&](SignalOptions& options) {
        options.post = post;
        options.send = send;
        options.time_out = timeOut;
    });
}

bool SignalGraph::set_signal_disabled(void* object, const std::wstring& name, bool disabled)
{
    return ChangeOptions(object, name, [&](SignalOptions& options) { options.disabled = disabled; });
}

void SignalGraph::add_signal(void* object, const std::wstring& name)
{
    std::lock_guard lock(m_mutex);
    FindOrAdd(object, name);
}

void SignalGraph::remove_signal(void* object, const std::wstring& name)
{
    Vertices::node_type removed;
    std::lock_guard lock(m_mutex);
    if (Vertex* const vertex = Find(object, name)) {
        RemoveConnections(*vertex);
        removed = m_objects[object].extract(name);
    }
}

bool SignalGraph::signal_exists(void* object, const std::wstring& name) const
{
    std::lock_guard lock(m_mutex);
    return Find(object, name) != nullptr;
}

bool SignalGraph::has_object(void* object) const
{
    std::lock_guard lock(m_mutex);
    return m_objects.contains(object);
}

bool SignalGraph::is_empty() const
{
    std::lock_guard lock(m_mutex);
    return m_objects.empty();
}

void SignalGraph::RemoveConnections(Vertex& vertex)
{
    for (Vertex* source : vertex.sources)
        std::erase(source->targets, &vertex);
    for (Vertex* target : vertex.targets)
        target->sources.erase(&vertex);
}

bool SignalGraph::remove_object(void* object)
{
    decltype(m_objects)::node_type removed;
    std::lock_guard lock(m_mutex);
    const auto vertices = m_objects.find(object);
    if (vertices == m_objects.end())
        return false;
    for (auto& [name, vertex] : vertices->second)
        RemoveConnections(*vertex);
    removed = m_objects.extract(vertices);
    return true;
}

void SignalGraph::copy_object(void* from, void* to)
{
    SignalParamsList replaced;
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
        const bool isNew = !Find(to, original->options.name);
        Vertex& copy = FindOrAdd(to, original->options.name);
        if (isNew) {
            copy.options = original->options;
            copy.options.target = to;
            copy.options.disabled = false;
        }
        replaced.insert(replaced.end(), copy.arguments.begin(), copy.arguments.end());
        for (const SignalParamsPtr& params : original->arguments) // of sets with the same types the last is kept
            replace_same_types(copy.arguments, {params});
    }
    // Copy all targets first, to preserve the order of connection.
    for (Vertex* original : originals)
        for (Vertex* target : original->targets)
            Connect(twin(original), twin(target));
    for (Vertex* original : originals)
        for (Vertex* source : original->sources)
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
    decltype(m_objects) removed;
    std::lock_guard lock(m_mutex);
    m_objects.swap(removed);
}

bool SignalGraph::Reaches(const Vertex& start, const Vertex& end)
{
    std::vector<const Vertex*> reached{&start};
    std::unordered_set<const Vertex*> known{&start};
    for (size_t index = 0; index < reached.size(); ++index) {
        if (reached[index] == &end)
            return true;
        for (const Vertex* target : reached[index]->targets)
            if (known.insert(target).second)
                reached.push_back(target);
    }
    return false;
}

class SignalGraph::TreeBuilder {
public:
    CallGraph Build(const Vertex& vertex)
    {
        CallGraph tree{vertex.options, {}, vertex.arguments};
        const bool isRepeated = !m_known.insert(&vertex).second;
        m_path.push_back(&vertex);
        m_isTooDeep = m_isTooDeep || m_path.size() > MaximumSignalNesting;
        for (const Vertex* target : vertex.targets)
            if (!m_isTooDeep && !IsCut(vertex, isRepeated, *target))
                tree.targets.push_back(Build(*target));
        m_path.pop_back();
        return tree;
    }
    bool IsTooDeep() const { return m_isTooDeep; }

private:
    // Twelve signals that all reach each other have a hundred million paths, so these must not be followed one by one.
    bool IsCut(const Vertex& source, bool isRepeated, const Vertex& target) const
    {
        return std::ranges::find(m_path, &target) != m_path.end() || (isRepeated && Reaches(target, source));
    }

    std::vector<const Vertex*> m_path;
    std::unordered_set<const Vertex*> m_known;
    bool m_isTooDeep = false;
};

CallGraph SignalGraph::Follow(const Vertex& vertex)
{
    TreeBuilder builder;
    CallGraph graph = builder.Build(vertex);
    graph.is_too_deep = builder.IsTooDeep();
    if (graph.is_too_deep)
        graph.targets.clear();
    return graph;
}

CallGraph SignalGraph::call_graph(void* object, const std::wstring& name) const
{
    if (name.empty())
        return object_call_graph(object);
    CallGraph graph{{.name = name, .target = object}, {}};
    {
        std::lock_guard lock(m_mutex);
        if (const Vertex* const vertex = Find(object, name))
            graph = Follow(*vertex);
    }
    if (graph.is_too_deep)
        LOG(ERR, L"ZRI: SIGNAL: '" << name << L"' is circular or too deep");
    return graph;
}

CallGraph SignalGraph::object_call_graph(void* object) const
{
    CallGraph root;
    std::lock_guard lock(m_mutex);
    if (const auto vertices = m_objects.find(object); vertices != m_objects.end())
        for (const auto& [name, vertex] : vertices->second)
            root.targets.push_back(Follow(*vertex));
    return root;
}

SignalOptions SignalGraph::signal_options(void* object, const std::wstring& name) const
{
    std::lock_guard lock(m_mutex);
    const Vertex* const vertex = Find(object, name);
    return vertex ? vertex->options : SignalOptions{.name = name, .target = object};
}
