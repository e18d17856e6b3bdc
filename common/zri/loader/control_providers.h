#pragma once
// Turning the control type of a layout item ("control.type") into a control.
//
// Each root window owns a chain of providers, with the default factory at its back. While the layout of a control is
// being loaded, that control stands at the front, so it can supply its own parts before the factory is asked.

#include "common/zri/zri_forward.h"
#include "general/datalayer/hvnodeptr.h"

#include <deque>
#include <mutex>
#include <string>

namespace ZRILibrary {

class IZriChildControlFactory {
public:
    virtual ~IZriChildControlFactory() = default;

    // `node` is the node of the item. Returns null for a type that this provider does not know.
    virtual ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) = 0;
};
using ProviderPtr = std::shared_ptr<IZriChildControlFactory>;

// Creates the library's own controls. It is defined in catalogue/, the only layer that knows them all.
class ControlFactory : public IZriChildControlFactory {
public:
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;
};

// Any thread may use the chain, and a provider may use it while it is being asked.
class ZriProviderList final : public IZriChildControlFactory {
public:
    // Both ignore null.
    void add(ProviderPtr provider);    // at the front
    void append(ProviderPtr provider); // at the back

    void remove(const ProviderPtr& provider); // its entry nearest to the front

    // Asks the providers from front to back and returns the first control.
    ControlPtr create_child_control(const std::wstring& type, const HVNodePtr& node) override;

private:
    std::mutex m_mutex; // never held while a provider runs or is destroyed
    std::deque<ProviderPtr> m_providers;
};

} // namespace ZRILibrary
