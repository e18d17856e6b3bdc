#pragma once
// Converts between a component and its weak reference. Failures throw HRX.

#include "common/errorhandling/results.h"
#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentbase.h"

inline CComponentPtr<IWeakReference> QueryWeakReference(IComponentBase* component)
{
    CComponentPtr<IWeakRefSource> source;
    HRX hr = CComponentPtr<IComponentBase>(component).QueryInterface(source);
    CComponentPtr<IWeakReference> reference;
    hr = source->GetWeakReference(&reference);
    return reference;
}

// Returns null once the component has been destroyed.
template <class Interface>
CComponentPtr<Interface> ResolveWeakReference(const CComponentPtr<IWeakReference>& reference)
{
    CheckPointerOrThrow(reference.Get());
    CComponentPtr<Interface> component;
    HRX hr = reference->Resolve(Interface::InterfaceId, reinterpret_cast<void**>(&component));
    return component;
}
