#pragma once
// Finds the items of a list by name: from end to end while the list is short, by a hash table once it has grown.
//
// The list tells the index of every change. Only Added builds or grows the table, so any number of threads may find in
// a list that nobody changes.

#include <algorithm>
#include <memory>
#include <random>
#include <string_view>
#include <unordered_set>

// Seeded anew in each process: a document cannot choose names that all fall into one place of the table.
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
        if (m_table) {
            const auto found = m_table->find(name);
            return found == m_table->end() ? nullptr : *found;
        }
        for (const auto& item : list)
            if (item->Name() == name)
                return &*item;
        return nullptr;
    }

    // The list holds the item already.
    template <class List>
    void Added(const List& list, Item* item)
    {
        if (m_table) {
            m_table->insert(item);
        } else if (list.size() > ShortList) {
            auto table = std::make_unique<Table>(list.size() * 2);
            for (const auto& each : list)
                table->insert(&*each);
            m_table = std::move(table);
        }
    }

    void Removing(Item* item)
    {
        if (m_table)
            m_table->erase(item);
    }

    // An item of the same name takes the place of another one.
    void Replace(Item* old, Item* item)
    {
        if (!m_table)
            return;
        auto entry = m_table->extract(old);
        entry.value() = item;
        m_table->insert(std::move(entry));
    }

    // Runs `change`, which gives the item another name.
    template <class Change>
    void Rename(Item* item, Change&& change)
    {
        struct Reinsert {
            Table* table;
            typename Table::node_type entry;
            ~Reinsert()
            {
                if (!entry.empty())
                    table->insert(std::move(entry));
            }
        } reinsert{m_table.get(), m_table ? m_table->extract(item) : typename Table::node_type()};
        change();
    }

private:
    static constexpr size_t ShortList = 16;

    // Not noexcept on purpose: the table then keeps the hashes and compares few names.
    struct Hash {
        using is_transparent = void;
        size_t operator()(std::wstring_view name) const { return HashName(name); }
        size_t operator()(const Item* item) const { return HashName(item->Name()); }
    };
    struct Equal {
        using is_transparent = void;
        bool operator()(const Item* left, const Item* right) const { return left == right; }
        bool operator()(std::wstring_view name, const Item* item) const { return item->Name() == name; }
        bool operator()(const Item* item, std::wstring_view name) const { return item->Name() == name; }
    };
    using Table = std::unordered_set<Item*, Hash, Equal>;

    std::unique_ptr<Table> m_table;
};
