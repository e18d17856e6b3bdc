#pragma once
// Objects that are asked one after the other, and that may come and go while they are.

#include "platform/types.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

template <typename Handler>
class HandlerList {
public:
    // Nobody is in the list twice, so nobody stays in it after Remove.
    BOOL Add(Handler* handler)
    {
        if (!Holds(handler)) {
            auto changed = std::make_shared<Entries>(*m_entries);
            changed->push_back(handler);
            m_entries = std::move(changed);
        }
        return TRUE;
    }

    BOOL Remove(Handler* handler) // FALSE when it is not there
    {
        auto changed = std::make_shared<Entries>(*m_entries);
        const bool found = std::erase(*changed, handler) != 0;
        m_entries = std::move(changed);
        return found;
    }

    BOOL Clear() // FALSE when there was nobody
    {
        return !std::exchange(m_entries, std::make_shared<const Entries>())->empty();
    }

    // Asks from the last added to the first, until one answers true. Those removed meanwhile are passed over, those
    // added are asked the next time.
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
