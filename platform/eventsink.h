#pragma once
// Events of another component, such as a web browser. The source names an event by its number and passes the arguments
// without their types; the sink calls the handler that it has for the number:
//
//     HRESULT Page::Invoke(DISPID event, std::span<const std::any> arguments)
//     {
//         switch (event) {
//         case 259:
//             return CallEventHandler(*this, &Page::OnComplete, arguments); // HRESULT OnComplete(BSTR* url)
//         default:
//             return S_OK;
//         }
//     }

#include "platform/errors.h"

#include <any>
#include <span>
#include <string>
#include <utility>

using DISPID = int32_t;
using BSTR = std::wstring;
using VARIANT = std::any;
using VARIANT_BOOL = bool;

constexpr HRESULT DISP_E_TYPEMISMATCH = MakeResult(0x80020005);
constexpr HRESULT DISP_E_BADPARAMCOUNT = MakeResult(0x8002000E);

// An object whose members are called by number: an event sink, or the source that an event names.
class IDispatch {
public:
    virtual ~IDispatch() = default;
    virtual HRESULT Invoke(DISPID member, std::span<const std::any> arguments) = 0;
};

// Returns the handler's result. Fails without calling it when the arguments are not of exactly the declared types.
template <class Sink, class... Parameters>
HRESULT CallEventHandler(Sink& sink, HRESULT (Sink::*handler)(Parameters...), std::span<const std::any> arguments)
{
    if (arguments.size() != sizeof...(Parameters))
        return DISP_E_BADPARAMCOUNT;
    return [&]<size_t... Index>(std::index_sequence<Index...>) {
        const bool fits = (std::any_cast<Parameters>(&arguments[Index]) && ...);
        return fits ? (sink.*handler)(std::any_cast<Parameters>(arguments[Index])...) : DISP_E_TYPEMISMATCH;
    }(std::index_sequence_for<Parameters...>());
}
