#include "common/zri/zri_signals_impl.h"

#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "common/zri/zri_signals_batch.h"
#include "common/zri/zri_signals_component_proxy.h"
#include "platform/neverdestroyed.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

// The slot tables of all classes. They outlive the holder, which may be cleared and filled again.
class ClassSlotRegistry {
public:
    void Add(const std::wstring& className, const std::vector<SlotHandle>& slots)
    {
        std::lock_guard lock(m_mutex);
        std::vector<SlotHandle>& classSlots = m_classes[className];
        classSlots.insert(classSlots.end(), slots.begin(), slots.end());
    }

    std::vector<SlotHandle> Get(const std::wstring& className) const
    {
        std::lock_guard lock(m_mutex);
        const auto found = m_classes.find(className);
        return found == m_classes.end() ? std::vector<SlotHandle>() : found->second;
    }

private:
    mutable std::mutex m_mutex;
    std::map<std::wstring, std::vector<SlotHandle>> m_classes;
};

ClassSlotRegistry& class_slot_registry()
{
    static NeverDestroyed<ClassSlotRegistry> registry;
    return *registry;
}

// Classes in two modules may have the same name.
std::wstring GetQualifiedName(const std::wstring& className)
{
    static NeverDestroyed<const std::wstring> moduleName(GetModuleName(GetCurrentModule()));
    return className + L"::" + *moduleName;
}

} // namespace

void Detail::RegisterClassSlots(const std::wstring& className, const std::vector<SlotHandle>& slots)
{
    class_slot_registry().Add(className, slots);
}

SignalObject::SignalObject(void* object, const std::wstring& className) : m_object(object)
{
    SignalSlotHolder* const holder = signal_slot_holder();
    if (!holder)
        return;
    const std::wstring qualifiedName = GetQualifiedName(className);
    if (!holder->has_class(qualifiedName))
        holder->register_class(qualifiedName, class_slot_registry().Get(className));
    holder->register_object(object, qualifiedName);
}

SignalObject::~SignalObject()
{
    try {
        zri::signals::detach_object(m_object);
    } catch (...) {
        LogCurrentException(L"SignalObject::~SignalObject");
    }
}

bool SignalObject::add_slot(SlotHandle slot)
{
    SignalSlotHolder* const holder = signal_slot_holder();
    return holder && holder->add_object_slot(m_object, std::move(slot));
}

void SignalObjectGuard::detach() noexcept
{
    try {
        if (void* const object = std::exchange(m_object, nullptr))
            zri::signals::forget_object(object);
    } catch (...) {
        LogCurrentException(L"SignalObjectGuard::detach");
    }
}

namespace zri::signals {

void detach_object(void* object)
{
    if (SignalSlotHolder* const holder = signal_slot_holder())
        holder->remove_object(object);
    forget_object(object);
}

void forget_object(void* object)
{
    if (SignalGraph* const graph = signal_graph())
        graph->remove_object(object);
}

void copy_object_signals(void* from, void* to)
{
    if (SignalGraph* const graph = signal_graph())
        graph->copy_object(from, to);
}

void replace_object_signals(void* from, void* to)
{
    if (SignalGraph* const graph = signal_graph())
        graph->replace_object(from, to);
}

void clear_all_signals()
{
    if (SignalSlotHolder* const holder = signal_slot_holder())
        holder->clear();
    if (SignalGraph* const graph = signal_graph())
        graph->clear();
}

std::wstring object_class_name(void* object)
{
    const SignalSlotHolder* const holder = signal_slot_holder();
    return holder ? holder->class_name(object) : std::wstring();
}

} // namespace zri::signals

void handle_method_error(void* object, const HRES& error) noexcept
{
    // Reporting calls another slot of the object; if that fails too, reporting it would recurse forever. Other objects
    // may still fail and report while a message box is open.
    static thread_local std::vector<void*> reporting;
    try {
        if (std::ranges::find(reporting, object) != reporting.end())
            return;
        reporting.push_back(object);
    } catch (...) {
        return LogCurrentException(L"handle_method_error");
    }
    try {
        zri::signals::emit_signal<HRES>(object, L"show_error_message_box", error);
    } catch (...) {
        LogCurrentException(L"handle_method_error");
    }
    reporting.pop_back();
}
