#pragma once
// Taking part in signals.
//
//     class CZriSlider : public ZRILibrary::ZriControl {
//         ...
//         SignalObject m_signalObject{this, L"CZriSlider"}; // the last member: the slots go before anything else does
//     };
//
// Each class of a participant has such a record and so adds its own slots to those of its bases; of two with one name
// and the same argument types the base's is called. The object is known by its address, so all these classes must begin
// at the same one: derive from the participating class first.

#include "common/zri/zri_signals_slots.h"

#include <string>
#include <vector>

// The slots of a class, as a static object in the class's source file; a class may have several.
class ClassSlots {
public:
    template <class... Slots>
    explicit ClassSlots(const wchar_t* className, const Slots&... slots)
    {
        Register(className, {slots...});
    }

private:
    static void Register(const std::wstring& className, const std::vector<SlotHandle>& slots);
};

class SignalObject {
public:
    SignalObject(void* object, const std::wstring& className);
    ~SignalObject(); // the object takes no part in signals any more
    SignalObject(const SignalObject&) = delete;
    SignalObject& operator=(const SignalObject&) = delete;

    // A slot that only this object has.
    bool add_slot(SlotHandle slot);

private:
    void* m_object;
};

// For what only raises signals, as items do: its connections and their arguments go with it.
class SignalObjectGuard {
public:
    explicit SignalObjectGuard(void* object) : m_object(object) {}
    ~SignalObjectGuard() { detach(); }
    SignalObjectGuard(const SignalObjectGuard&) = delete;
    SignalObjectGuard& operator=(const SignalObjectGuard&) = delete;

    // The object loses its connections now, and is to raise no signals any more.
    void detach() noexcept;
    bool is_attached() const { return m_object; }

private:
    void* m_object;
};

namespace zri::signals {

void forget_object(void* object); // its connections and their arguments go
void detach_object(void* object); // and its slots

void copy_object_signals(void* from, void* to);    // connections with their arguments
void replace_object_signals(void* from, void* to); // the same, without what `to` had
void clear_all_signals();

std::wstring object_class_name(void* object); // the most derived class; empty for a stranger

} // namespace zri::signals

// Raises "show_error_message_box" from the object whose slot failed. An error of that report is only logged.
void handle_method_error(void* object, const HRES& error) noexcept;
