#pragma once
// Slots: the named methods of a class that signals reach. A class lists them in one table in its source file:
//
//     const ClassSlots<CZriSlider> slots{
//         L"CZriSlider",
//         make_slot<&CZriSlider::SetMinValue>(L"SetMinValue"),
//         make_slot<overload<const std::wstring&>(&CZriSlider::Show)>(L"Show"), // one of several methods named Show
//         make_slot<&slider_set_state>(L"set_state"), // void slider_set_state(CZriSlider* slider, int32_t state)
//     };
//
// To list private methods, make the table a static member of the class.
//
// A slot returns nothing or a LONG; a LONG other than 0 ends the signal and is its result. An exception is logged and
// shown by the object's own "show_error_message_box". An HRX then counts as 0; any other exception ends the signal with
// S_FALSE, so that no caller takes it for "accepted" or "valid".
//
// An object that derives from enable_shared_from_this, as every control does, is kept alive until its slot returns.

#include "common/zri/zri_signals_params.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <functional>

// A slot's name, argument types and method; the object is passed with each call. Immutable, and so thread-safe.
class ISlot {
public:
    virtual ~ISlot() = default;
    ISlot(const ISlot&) = delete;
    ISlot& operator=(const ISlot&) = delete;

    const std::wstring& name() const { return m_name; }
    uint32_t signature_id() const { return m_signatureId; }

    // Returns E_FAIL if the argument types do not match, and 0 without calling if the object is not registered. Windows
    // and controls are called and destroyed only on the UI thread, so none is destroyed while another thread runs its
    // slot.
    LONG call_with_params_from(void* object, const ISignalParams* params) const;

protected:
    ISlot(std::wstring name, uint32_t signatureId) : m_name(std::move(name)), m_signatureId(signatureId) {}

    virtual LONG call_method(void* object, const ISignalParams& params) const = 0;
    virtual std::string method_text() const = 0; // for the log

private:
    std::wstring m_name;
    uint32_t m_signatureId;
};

using SlotHandle = std::shared_ptr<const ISlot>;

namespace Detail {

template <class X>
std::shared_ptr<const void> HoldSlotObject(X& object)
{
    if constexpr (requires { object.weak_from_this(); })
        return object.weak_from_this().lock();
    else
        return nullptr;
}

} // namespace Detail

// A slot of objects of class X. Method is a member function of X or of any of its bases, or a function whose first
// parameter is a pointer to one of them.
template <auto Method, class X, class R, class... Args>
class Slot final : public ISlot {
    static_assert(std::is_void_v<R> || std::is_same_v<R, LONG>, "a slot returns nothing or a LONG");

public:
    explicit Slot(const wchar_t* name) : ISlot(name, params_signature_hash<Args...>()) {}

private:
    LONG call_method(void* object, const ISignalParams& params) const override
    {
        [[maybe_unused]] const std::shared_ptr<const void> held = Detail::HoldSlotObject(*static_cast<X*>(object));
        return std::apply(
            [object](const Args&... arguments) -> LONG {
                if constexpr (std::is_void_v<R>) {
                    std::invoke(Method, static_cast<X*>(object), arguments...);
                    return 0;
                } else {
                    return std::invoke(Method, static_cast<X*>(object), arguments...);
                }
            },
            read_params<Args...>(params));
    }

    std::string method_text() const override
    {
        std::string text = "MethodCaller<class " + Detail::ClassName<X>::Get();
        text += std::is_void_v<R> ? ",void" : ",long";
        ((text.append(1, ',').append(ArgumentType<Args>::Name).append(" const &")), ...);
        return text + (std::is_member_function_pointer_v<decltype(Method)> ? ">::call_method" : ">::call_func");
    }
};

// An entry of a slot table. It becomes a slot once the objects' class is known, because the class in the method's type
// may be a base at a different address.
template <auto Method>
class SlotDescriptor {
public:
    explicit constexpr SlotDescriptor(const wchar_t* name) : m_name(name) {}

    template <class X>
    SlotHandle for_class() const
    {
        return std::make_shared<std::remove_pointer_t<decltype(slot_type<X>(Method))>>(m_name);
    }

private:
    template <class X, class Base, class R, class... Parameters>
    static Slot<Method, X, R, std::remove_cvref_t<Parameters>...>* slot_type(R (Base::*)(Parameters...));
    template <class X, class Base, class R, class... Parameters>
    static Slot<Method, X, R, std::remove_cvref_t<Parameters>...>* slot_type(R (Base::*)(Parameters...) const);
    template <class X, class Base, class R, class... Parameters>
    static Slot<Method, X, R, std::remove_cvref_t<Parameters>...>* slot_type(R (*)(Base*, Parameters...));

    const wchar_t* m_name;
};

template <auto Method>
constexpr SlotDescriptor<Method> make_slot(const wchar_t* name)
{
    return SlotDescriptor<Method>(name);
}

// Selects the overload with these parameters.
template <class... Parameters>
struct Overload {
    template <class X, class R>
    constexpr auto operator()(R (X::*method)(Parameters...)) const
    {
        return method;
    }
};
template <class... Parameters>
constexpr Overload<Parameters...> overload;
