#pragma once
// Getting from a component to its weak reference and back. A failure is thrown as HRX.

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

// Empty once the component is gone.
template <class Interface>
CComponentPtr<Interface> ResolveWeakReference(const CComponentPtr<IWeakReference>& reference)
{
    CheckPointerOrThrow(reference.Get());
    CComponentPtr<Interface> component;
    HRX hr = reference->Resolve(Interface::InterfaceId, reinterpret_cast<void**>(&component));
    return component;
}
