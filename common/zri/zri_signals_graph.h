#pragma once
// The graph of connections between signals and slots.
//
// A vertex is a named signal or slot of one object. A vertex with outgoing connections is raised, one without is
// called, and one vertex may act as both. Objects are identified by address and never dereferenced. Thread-safe.
//
// A signal stores the arguments of its connections. They may own the last reference to an object that has connections
// itself, so they are never released while the lock is held.

#include "common/zri/zri_signals_params.h"

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// How a signal is delivered. Layouts set these options with their connections.
struct SignalOptions {
    std::wstring name;
    void* target = nullptr;
    bool post = false;
    bool send = false;
    LONG time_out = 0; // milliseconds
    bool disabled = false;
};

// How many signals may be open at once, each raised or reached by the one before it.
constexpr size_t MaximumSignalNesting = 64;

// A signal with everything that it reaches, in the order of connection.
struct CallGraph {
    SignalOptions options;
    std::vector<CallGraph> targets;
    SignalParamsList arguments{}; // stored with the signal
    bool is_too_deep = false;     // it reaches further than signals may nest, so it has no targets and must not be run
};

class SignalGraph {
public:
    // Connecting again only updates the arguments; connecting a vertex to itself is ignored. The arguments are stored
    // with the signal and replace those of the same types.
    void connect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName,
                 const SignalParamsList& arguments = {});
    void disconnect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName);

    // Logs a warning and returns false if there is no such signal.
    bool set_signal_options(void* object, const std::wstring& name, bool post, bool send, LONG timeOut);
    bool set_signal_disabled(void* object, const std::wstring& name, bool disabled);

    // The graph knows a signal from its first connection or add_signal until it is removed, and an object from its
    // first signal until remove_object.
    void add_signal(void* object, const std::wstring& name);
    void remove_signal(void* object, const std::wstring& name); // with all its connections
    bool signal_exists(void* object, const std::wstring& name) const;
    bool has_object(void* object) const;
    bool is_empty() const;
    bool remove_object(void* object); // with all its connections
    // Copies the connections and arguments of `from` to `to`; connections within `from` become connections within `to`.
    void copy_object(void* from, void* to);
    void replace_object(void* from, void* to); // the same, but first removes those of `to`
    void clear();

    // Cycles are cut where a connection leads back into its own path, and where it leads on in a cycle from a signal
    // that the graph contains already. An unconnected signal has no targets. Logs an error for a graph that is too
    // deep. Without a name, it is object_call_graph.
    CallGraph call_graph(void* object, const std::wstring& name) const;
    // Returns a root without name and object, with the call graph of each signal and slot of the object as a target.
    // For inspection only: it must not be run.
    CallGraph object_call_graph(void* object) const;
    SignalOptions signal_options(void* object, const std::wstring& name) const;

private:
    struct Vertex {
        SignalOptions options;
        SignalParamsList arguments;
        std::vector<Vertex*> targets; // in the order of connection
        std::unordered_set<Vertex*> sources;
    };
    using Vertices = std::unordered_map<std::wstring, std::unique_ptr<Vertex>>; // by name

    Vertex* Find(void* object, const std::wstring& name) const;
    Vertex& FindOrAdd(void* object, const std::wstring& name);
    template <class Change>
    bool ChangeOptions(void* object, const std::wstring& name, Change&& change);
    static void Connect(Vertex& source, Vertex& target);
    static void RemoveConnections(Vertex& vertex);
    static bool Reaches(const Vertex& start, const Vertex& end);
    class TreeBuilder;
    static CallGraph Follow(const Vertex& vertex);

    mutable std::mutex m_mutex;
    std::unordered_map<void*, Vertices> m_objects;
};
