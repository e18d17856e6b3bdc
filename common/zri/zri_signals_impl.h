#pragma once
// Adding signals and slots to a class.
//
//     class CZriSlider : public ZRILibrary::ZriControl {
//         ...
//         SignalObject m_signalObject{this, L"CZriSlider"}; // last member, so the slots are removed first
//     };
//
// Each class in the hierarchy has its own SignalObject, which adds its slots to those of its bases. If two slots have
// the same name and argument types, the base's is called. The object is identified by its address, so all these classes
// must start at the same address: make the base that has signals the first base.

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
    ~SignalObject(); // unregisters the object from the signal system
    SignalObject(const SignalObject&) = delete;
    SignalObject& operator=(const SignalObject&) = delete;

    // Adds a slot that only this object has: add_slot(make_slot<&X::Method>(L"name").for_class<X>()).
    bool add_slot(SlotHandle slot);

private:
    void* m_object;
};

// For objects that only raise signals, such as items. The destructor removes their connections and stored arguments.
class SignalObjectGuard {
public:
    explicit SignalObjectGuard(void* object) : m_object(object) {}
    ~SignalObjectGuard() { detach(); }
    SignalObjectGuard(const SignalObjectGuard&) = delete;
    SignalObjectGuard& operator=(const SignalObjectGuard&) = delete;

    // Removes the object's connections now. The object must not raise signals afterwards.
    void detach() noexcept;
    bool is_attached() const { return m_object; }
    void* object() const { return m_object; } // null once detached

private:
    void* m_object;
};

namespace zri::signals {

void forget_object(void* object); // removes its connections and their arguments
void detach_object(void* object); // also removes its slots

void copy_object_signals(void* from, void* to);    // connections with their arguments
void replace_object_signals(void* from, void* to); // the same, but first removes those of `to`
void clear_all_signals();

std::wstring object_class_name(void* object); // the most derived class; empty if not registered

} // namespace zri::signals

// Raises "show_error_message_box" from the object whose slot failed. An error during that report is only logged.
void handle_method_error(void* object, const HRES& error) noexcept;
