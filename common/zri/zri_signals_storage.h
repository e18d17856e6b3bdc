#pragma once
// The registry of the objects that use signals, and of their slots, both per class and per object.
//
// Objects are identified by address and never dereferenced. Thread-safe.

#include "common/zri/zri_signals_slots.h"

#include <mutex>
#include <unordered_map>

class SignalSlotHolder {
public:
    // Registers the slots of a class. Does nothing if the class is already registered.
    void register_class(const std::wstring& className, const std::vector<SlotHandle>& slots);
    bool has_class(const std::wstring& className) const;

    // Register base classes first: slots are searched in the order of registration.
    void register_object(void* object, const std::wstring& className);
    bool add_object_slot(void* object, SlotHandle slot); // takes precedence over class slots
    bool remove_object(void* object);                    // its classes and slots
    bool is_object_alive(void* object) const;            // true if it has a class or its own slot
    std::wstring class_name(void* object) const;         // the most derived class; empty if not registered

    // Returns the serial number of the most recently registered object.
    uint64_t newest_object() const;
    // Returns true if the object was registered after `newestObject`; it may have the address of a destroyed object.
    bool is_newer(void* object, uint64_t newestObject) const;

    // Returns null if the object is newer than `newestObject`.
    SlotHandle find_slot(void* object, const std::wstring& name, uint32_t signatureId, uint64_t newestObject) const;
    bool has_slot(void* object, const std::wstring& name) const; // with any argument types

    void clear();
    bool is_empty() const; // true if no object is registered; classes do not count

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
