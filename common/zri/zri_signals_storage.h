#pragma once
// Who takes part in signals, and which slots an object has: through its classes and on its own.
//
// Objects are known by their address alone and never touched. Any thread may call.

#include "common/zri/zri_signals_slots.h"

#include <mutex>
#include <unordered_map>

class SignalSlotHolder {
public:
    // The slots of a class; nothing changes when the class is known.
    void register_class(const std::wstring& className, const std::vector<SlotHandle>& slots);
    bool has_class(const std::wstring& className) const;

    // Base classes come first: a slot is looked for in the order of registration.
    void register_object(void* object, const std::wstring& className);
    bool add_object_slot(void* object, SlotHandle slot); // found before the slots of the classes
    bool remove_object(void* object);                    // its classes and slots
    bool is_object_alive(void* object) const;            // it has a class or a slot of its own
    std::wstring class_name(void* object) const;         // the most derived one; empty for a stranger

    // Counts every object that ever took part.
    uint64_t newest_object() const;
    // The object has the address of another one that has gone.
    bool is_newer(void* object, uint64_t newestObject) const;

    // None for an object that is newer than the given one.
    SlotHandle find_slot(void* object, const std::wstring& name, uint32_t signatureId, uint64_t newestObject) const;
    bool has_slot(void* object, const std::wstring& name) const; // with whatever arguments

    void clear();
    bool is_empty() const; // no object; classes stay

private:
    using Slots = std::unordered_multimap<std::wstring, SlotHandle>; // by name; once for each list of argument types

    struct Participant {
        uint64_t number = 0;
        std::vector<std::wstring> classNames;
        Slots slots;
    };

    Participant& GetParticipant(void* object);
    static const SlotHandle* FindSlot(const Slots& slots, const std::wstring& name, uint32_t signatureId);
    template <class Test>
    bool AnySlots(const Participant& participant, Test&& test) const;

    mutable std::mutex m_mutex;
    uint64_t m_newestObject = 0;
    std::unordered_map<std::wstring, Slots> m_classes;
    std::unordered_map<void*, Participant> m_participants;
};
