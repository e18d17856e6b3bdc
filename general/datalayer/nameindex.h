#pragma once
// Finds list items by name: by linear search while the list is short, by a hash table once it has grown.
//
// The list's owner reports every change to the index. Only Added builds or grows the table, so concurrent look-ups are
// safe while the list is not modified.

#include <memory>
#include <random>
#include <string_view>
#include <utility>
#include <vector>

// Seeded randomly in each process, so that a document cannot force hash collisions.
inline size_t HashName(std::wstring_view name)
{
    static const uint64_t seed = uint64_t(std::random_device{}()) << 32 | std::random_device{}();
    uint64_t hash = seed ^ name.size();
    for (const wchar_t character : name) {
        hash = (hash ^ uint32_t(character)) * 0x9E3779B97F4A7C15;
        hash ^= hash >> 32;
    }
    return hash;
}

// Item has a Name(), which stays the same from Added to Removing.
template <class Item>
class NameIndex {
public:
    template <class List>
    Item* Find(const List& list, std::wstring_view name) const
    {
        if (m_table)
            return (*m_table)[FindSlot(HashName(name), [&](const Item* item) { return item->Name() == name; })].item;
        for (const auto& item : list)
            if (item->Name() == name)
                return &*item;
        return nullptr;
    }

    // Call after adding the item to the list.
    template <class List>
    void Added(const List& list, Item* item)
    {
        constexpr size_t shortList = 16;
        if (!m_table) {
            if (list.size() <= shortList)
                return;
            m_table = std::make_unique<Table>(shortList * 4);
            for (const auto& each : list)
                Insert(*m_table, {HashName(each->Name()), &*each});
            return;
        }
        if (list.size() * 3 > m_table->size() * 2) {
            auto larger = std::make_unique<Table>(m_table->size() * 2);
            for (const Slot& slot : *m_table)
                if (slot.item)
                    Insert(*larger, slot);
            m_table = std::move(larger);
        }
        Insert(*m_table, {HashName(item->Name()), item});
    }

    void Removing(Item* item)
    {
        if (!m_table)
            return;
        // Move back the entries that probed past the freed slot.
        size_t free = FindSlot(item);
        for (size_t i = Next(*m_table, free); (*m_table)[i].item; i = Next(*m_table, i)) {
            const size_t mask = m_table->size() - 1;
            const size_t home = (*m_table)[i].hash & mask;
            if (((i - home) & mask) < ((i - free) & mask))
                continue;
            (*m_table)[free] = (*m_table)[i];
            free = i;
        }
        (*m_table)[free].item = nullptr;
    }

    // Replaces an item with another of the same name.
    void Replace(Item* old, Item* item)
    {
        if (m_table)
            (*m_table)[FindSlot(old)].item = item;
    }

    // Runs `change`, which gives the item another name.
    template <class Change>
    void Rename(Item* item, Change&& change)
    {
        struct Reinsert {
            NameIndex& index;
            Item* item;
            ~Reinsert()
            {
                if (index.m_table)
                    Insert(*index.m_table, {HashName(item->Name()), item});
            }
        };
        Removing(item);
        const Reinsert reinsert{*this, item};
        change();
    }

private:
    struct Slot {
        size_t hash = 0;
        Item* item = nullptr;
    };
    using Table = std::vector<Slot>; // its size is a power of two, and a third of it is free

    static size_t Next(const Table& table, size_t slot) { return (slot + 1) & (table.size() - 1); }

    static void Insert(Table& table, Slot added)
    {
        size_t i = added.hash & (table.size() - 1);
        while (table[i].item)
            i = Next(table, i);
        table[i] = added;
    }

    // Returns the slot of the matching item, or the free slot at which the search stopped.
    template <class Matches>
    size_t FindSlot(size_t hash, Matches&& matches) const
    {
        size_t i = hash & (m_table->size() - 1);
        while ((*m_table)[i].item && !((*m_table)[i].hash == hash && matches((*m_table)[i].item)))
            i = Next(*m_table, i);
        return i;
    }
    size_t FindSlot(const Item* item) const
    {
        return FindSlot(HashName(item->Name()), [&](const Item* each) { return each == item; });
    }

    std::unique_ptr<Table> m_table;
};
