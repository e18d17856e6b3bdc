#pragma once
// Which signal reaches which slot.
//
// A vertex is a named signal or slot of one object; what has connections of its own is raised, what has none is called,
// and one vertex may do both. Objects are known by their address alone and never touched. Any thread may call.
//
// A signal keeps arguments of its connections. They may own the last reference to something that has connections
// itself, so they are never released under the lock.

#include "common/zri/zri_signals_params.h"

#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

// How a signal travels; layouts set it with their connections.
struct SignalOptions {
    std::wstring name;
    void* target = nullptr;
    bool post = false;
    bool send = false;
    LONG time_out = 0; // milliseconds
    bool disabled = false;
};

// A signal with everything that it reaches, in the order of connection.
struct CallGraph {
    SignalOptions options;
    std::vector<CallGraph> targets;
    SignalParamsList arguments{}; // kept for the signal
};

class SignalGraph {
public:
    // Connecting again changes nothing but the arguments, and nothing connects to itself. The signal keeps the
    // arguments, in place of those with the same types.
    void connect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName,
                 const SignalParamsList& arguments = {});
    void disconnect(void* source, const std::wstring& signalName, void* target, const std::wstring& targetName);

    // False, with a warning, when there is no such signal.
    bool set_signal_options(void* object, const std::wstring& name, bool post, bool send, LONG timeOut);
    bool set_signal_disabled(void* object, const std::wstring& name, bool disabled);

    bool signal_exists(void* object, const std::wstring& name) const;
    bool remove_object(void* object); // with all its connections
    // Gives `to` the connections and arguments of `from`; connections inside `from` are made inside `to`.
    void copy_object(void* from, void* to);
    void replace_object(void* from, void* to); // the same, without what `to` had
    void clear();

    // A connection that leads back into its own path ends there. A signal that nobody has connected reaches nothing.
    CallGraph call_graph(void* object, const std::wstring& name) const;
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
    static CallGraph MakeTree(const Vertex& vertex, std::vector<const Vertex*>& path);

    mutable std::mutex m_mutex;
    std::unordered_map<void*, Vertices> m_objects;
};
