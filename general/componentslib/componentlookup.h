#pragma once
// Finds components as typed pointers. A failure is thrown as HRX.
//
//     auto storage = GetNamedInstanceAs<IHVStorage>(L"Base.AppConfigStorage");

#include "common/errorhandling/results.h"
#include "common/helpers/componentptr.h"
#include "general/componentslib/componentslib.h"
#include "general/componentslib/objectmodel/weakreferences.h"

// A null scope tag searches every entered scope, the newest first. An instance that is configured but does not exist
// yet is created.
template <class Interface>
CComponentPtr<Interface> GetNamedInstanceAs(const wchar_t* name, const wchar_t* scopeTag = nullptr)
{
    CComponentPtr<Interface> instance;
    HRX hr = ComponentsLibGetNamedInstance(name, scopeTag, Interface::InterfaceId, reinterpret_cast<void**>(&instance));
    return instance;
}

// The same, but returns null for a missing instance.
template <class Interface>
CComponentPtr<Interface> GetNamedInstanceOrNull(const wchar_t* name, const wchar_t* scopeTag = nullptr)
{
    CComponentPtr<Interface> instance;
    const HRESULT result =
        ComponentsLibGetNamedInstance(name, scopeTag, Interface::InterfaceId, reinterpret_cast<void**>(&instance));
    if (result != HRESULT_FROM_WIN32(ERROR_NOT_FOUND))
        HRX hr = result;
    return instance;
}
