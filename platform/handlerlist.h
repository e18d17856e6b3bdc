#pragma once
// A list of handlers that are called in turn. Handlers may be added and removed during the iteration.

#include "platform/types.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

template <typename Handler>
class HandlerList {
public:
    // A handler is never listed twice, so one Remove always removes it.
    BOOL Add(Handler* handler)
    {
        if (!Holds(handler)) {
            auto changed = std::make_shared<Entries>(*m_entries);
            changed->push_back(handler);
            m_entries = std::move(changed);
        }
        return TRUE;
    }

    BOOL Remove(Handler* handler) // returns FALSE if it is not in the list
    {
        auto changed = std::make_shared<Entries>(*m_entries);
        const bool found = std::erase(*changed, handler) != 0;
        m_entries = std::move(changed);
        return found;
    }

    BOOL Clear() // returns FALSE if the list was empty
    {
        return !std::exchange(m_entries, std::make_shared<const Entries>())->empty();
    }

    // Calls `ask` for each handler, newest first, until it returns true. Handlers removed during the iteration are
    // skipped; handlers added during it are first called the next time.
    template <typename Ask>
    bool AskEach(const Ask& ask) const
    {
        const std::shared_ptr<const Entries> asked = m_entries;
        return std::any_of(asked->rbegin(), asked->rend(),
                           [&](Handler* handler) { return Holds(handler) && ask(*handler); });
    }

private:
    using Entries = std::vector<Handler*>;

    bool Holds(const Handler* handler) const { return std::ranges::find(*m_entries, handler) != m_entries->end(); }

    std::shared_ptr<const Entries> m_entries = std::make_shared<const Entries>(); // replaced on each change
};
