#include "common/zri/zri_signals_storage.h"

#include "common/errorhandling/errorhandling.h"

#include <algorithm>

const SlotHandle* SignalSlotHolder::FindSlot(const Slots& slots, const std::wstring& name, uint32_t signatureId)
{
    for (auto [slot, end] = slots.equal_range(name); slot != end; ++slot)
        if (slot->second->signature_id() == signatureId)
            return &slot->second;
    return nullptr;
}

bool SignalSlotHolder::has_class(const std::wstring& className) const
{
    std::lock_guard lock(m_mutex);
    return m_classes.contains(className);
}

void SignalSlotHolder::register_class(const std::wstring& className, const std::vector<SlotHandle>& slots)
{
    Slots registered;
    for (const SlotHandle& slot : slots) {
        if (FindSlot(registered, slot->name(), slot->signature_id()))
            LOG(WARN, L"ZRI: Slot '" << className << L"::" << slot->name() << L"' already exists");
        else
            registered.emplace(slot->name(), slot);
    }
    std::lock_guard lock(m_mutex);
    m_classes.try_emplace(className, std::move(registered));
}

SignalSlotHolder::Participant& SignalSlotHolder::GetParticipant(void* object)
{
    const auto [participant, isNew] = m_participants.try_emplace(object);
    if (isNew)
        participant->second.number = ++m_newestObject;
    return participant->second;
}

void SignalSlotHolder::register_object(void* object, const std::wstring& className)
{
    std::lock_guard lock(m_mutex);
    std::vector<std::wstring>& classNames = GetParticipant(object).classNames;
    if (std::ranges::find(classNames, className) == classNames.end())
        classNames.push_back(className);
}

bool SignalSlotHolder::add_object_slot(void* object, SlotHandle slot)
{
    {
        std::lock_guard lock(m_mutex);
        Slots& slots = GetParticipant(object).slots;
        if (!FindSlot(slots, slot->name(), slot->signature_id())) {
            slots.emplace(slot->name(), std::move(slot));
            return true;
        }
    }
    LOG(WARN, L"ZRI: Slot '" << slot->name() << L"' already exists");
    return false;
}

bool SignalSlotHolder::remove_object(void* object)
{
    std::lock_guard lock(m_mutex);
    return m_participants.erase(object) != 0;
}

bool SignalSlotHolder::is_object_alive(void* object) const
{
    std::lock_guard lock(m_mutex);
    return m_participants.contains(object);
}

std::wstring SignalSlotHolder::class_name(void* object) const
{
    std::lock_guard lock(m_mutex);
    const auto participant = m_participants.find(object);
    if (participant == m_participants.end() || participant->second.classNames.empty())
        return {};
    return participant->second.classNames.back();
}

uint64_t SignalSlotHolder::newest_object() const
{
    std::lock_guard lock(m_mutex);
    return m_newestObject;
}

bool SignalSlotHolder::is_newer(void* object, uint64_t newestObject) const
{
    std::lock_guard lock(m_mutex);
    const auto participant = m_participants.find(object);
    return participant != m_participants.end() && participant->second.number > newestObject;
}

template <class Test>
bool SignalSlotHolder::AnySlots(const Participant& participant, Test&& test) const
{
    return test(participant.slots) || std::ranges::any_of(participant.classNames, [&](const std::wstring& className) {
               const auto slots = m_classes.find(className);
               return slots != m_classes.end() && test(slots->second);
           });
}

SlotHandle SignalSlotHolder::find_slot(void* object, const std::wstring& name, uint32_t signatureId,
                                       uint64_t newestObject) const
{
    std::lock_guard lock(m_mutex);
    const auto participant = m_participants.find(object);
    if (participant == m_participants.end() || participant->second.number > newestObject)
        return nullptr;
    const SlotHandle* found = nullptr;
    AnySlots(participant->second,
             [&](const Slots& slots) { return (found = FindSlot(slots, name, signatureId)) != nullptr; });
    return found ? *found : nullptr;
}

bool SignalSlotHolder::has_slot(void* object, const std::wstring& name) const
{
    std::lock_guard lock(m_mutex);
    const auto participant = m_participants.find(object);
    return participant != m_participants.end() &&
           AnySlots(participant->second, [&](const Slots& slots) { return slots.contains(name); });
}

void SignalSlotHolder::clear()
{
    std::lock_guard lock(m_mutex);
    m_participants.clear();
    m_classes.clear();
}

bool SignalSlotHolder::is_empty() const
{
    std::lock_guard lock(m_mutex);
    return m_participants.empty();
}
