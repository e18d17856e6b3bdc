#include "common/zri/signals/zri_signals_dot.h"

#include "common/zri/zri_signals_impl.h"
#include "platform/text.h"

#include <map>
#include <set>

namespace {

using Entry = std::pair<void*, std::wstring>; // an object and the name of its signal or slot
using Box = std::pair<std::wstring, void*>;   // one for each class, and for each object that has none

void AppendLine(std::wstring& lines, const std::wstring& line)
{
    if (!lines.empty())
        lines += L'\n';
    lines += line;
}

// Breaks the path into lines of two components each.
std::wstring GetLabel(const std::wstring& path)
{
    std::wstring label;
    bool odd = true;
    for (const wchar_t character : path) {
        if (character != L'/') {
            label += character;
            continue;
        }
        if (!label.empty())
            label += odd ? L"\\n" : L"/";
        odd = !odd;
    }
    return label;
}

class DotWriter {
public:
    std::wstring Write(const CallGraph& callGraph)
    {
        Collect(callGraph);
        std::wstring edges; // first: they number the objects
        for (const auto& [caller, called] : m_calls)
            AppendLine(edges, FormatText(L"\"object_%d\":%s -> \"object_%d\":%s [];", GetNumber(caller.first),
                                         caller.second.c_str(), GetNumber(called.first), called.second.c_str()));
        std::wstring nodes;
        for (const auto& [box, object] : m_objects) {
            const std::wstring& className = box.first;
            AppendLine(nodes, FormatText(L"\"object_%d\" [ label = \"<path> %s | <class> %s | <addr> %08I64x %s\"];",
                                         GetNumber(object), GetLabel(className).c_str(), className.c_str(),
                                         uint64_t(reinterpret_cast<uintptr_t>(object)), GetPorts(object).c_str()));
        }
        return L"digraph g {\ngraph [ rankdir=LR, ranksep=3 ];\nnode [ fontsize=8; shape=record ];\n" + nodes + L"\n" +
               edges + L"\n}";
    }

private:
    Entry Collect(const CallGraph& signal)
    {
        const Entry entry(signal.options.target, signal.options.name);
        m_entries.insert(entry);
        const std::wstring className = zri::signals::object_class_name(entry.first);
        const Box box(className, className.empty() ? entry.first : nullptr);
        void*& object = m_objects.try_emplace(box, entry.first).first->second;
        object = std::min(object, entry.first);
        for (const CallGraph& target : signal.targets)
            m_calls.emplace(entry, Collect(target));
        return entry;
    }

    int GetNumber(void* object) { return m_numbers.try_emplace(object, int(m_numbers.size())).first->second; }

    std::wstring GetPorts(void* object) const
    {
        std::wstring ports;
        for (const auto& [owner, name] : m_entries)
            if (owner == object)
                ports += (ports.empty() ? L"| <" : L" | <") + name + L"> " + name;
        return ports;
    }

    std::set<Entry> m_entries;
    std::set<std::pair<Entry, Entry>> m_calls;
    std::map<Box, void*> m_objects;
    std::map<void*, int> m_numbers; // numbered in order of appearance
};

} // namespace

std::wstring ZRILibrary::call_graph_to_dot(const CallGraph& callGraph)
{
    return DotWriter().Write(callGraph);
}
