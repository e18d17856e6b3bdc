#pragma once
// Who takes part in signals: which slots an object has, through its classes and on its own, and which arguments are
// kept for its signals.
//
// Objects are known by their address alone and never touched. Any thread may call. What is taken out is destroyed after
// the lock is released: arguments may own the last reference to something that takes part in signals itself.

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

    // Arguments that are kept for a signal of an object; new ones replace those with the same types.
    void set_params(void* object, const std::wstring& signal, const SignalParamsList& params);
    SignalParamsList stored_argument_sets(void* object, const std::wstring& signal) const;
    bool remove_all_params(void* object);
    void copy_params(void* from, void* to);
    void replace_params(void* from, void* to); // the same, without what `to` had

    void clear();
    bool is_empty() const; // no object and no arguments; classes stay

private:
    using Slots = std::unordered_multimap<std::wstring, SlotHandle>; // by name; once for each list of argument types

    struct Participant {
        uint64_t number = 0;
        std::vector<std::wstring> classNames;
        Slots slots;
    };
    struct StoredParams {
        std::wstring signal;
        SignalParamsPtr params;
    };

    Participant& GetParticipant(void* object);
    static const SlotHandle* FindSlot(const Slots& slots, const std::wstring& name, uint32_t signatureId);
    template <class Test>
    bool AnySlots(const Participant& participant, Test&& test) const;

    mutable std::mutex m_mutex;
    uint64_t m_newestObject = 0;
    std::unordered_map<std::wstring, Slots> m_classes;
    std::unordered_map<void*, Participant> m_participants;
    std::unordered_map<void*, std::vector<StoredParams>> m_params;
};
