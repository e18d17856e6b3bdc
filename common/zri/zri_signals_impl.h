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

namespace Detail {
void RegisterClassSlots(const std::wstring& className, const std::vector<SlotHandle>& slots);
}

// The slots of class X, as a static object in its source file; a class may have several tables. X is the class that
// holds the SignalObject with this class name.
template <class X>
class ClassSlots {
public:
    template <class... Descriptors>
    explicit ClassSlots(const wchar_t* className, const Descriptors&... slots)
    {
        Detail::RegisterClassSlots(className, {slots.template for_class<X>()...});
    }
};

class SignalObject {
public:
    SignalObject(void* object, const std::wstring& className);
    ~SignalObject(); // the object takes no part in signals any more
    SignalObject(const SignalObject&) = delete;
    SignalObject& operator=(const SignalObject&) = delete;

    // Adds a slot that only this object has: add_slot(make_slot<&X::Method>(L"name").for_class<X>()).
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
    void* object() const { return m_object; } // null once detached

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
