#include "general/componentslib/componentscreationsink.h"

#include "common/errorhandling/errorhandling.h"
#include "platform/neverdestroyed.h"

#include <algorithm>

namespace {

struct ProxiedComponent {
    GUID component;
    GUID proxy;
};

constexpr ProxiedComponent ProxiedComponents[] = {
    {"{8A9E8AFA-FE91-4E5C-B628-4F0015081E0D}"_guid, "{73707DF7-B712-4AC1-8D0E-817F48FDB03D}"_guid},
    {"{E36127B7-224D-45FE-9DAC-06D79BDE5E1B}"_guid, "{D2192FA6-598A-4037-8959-42D277032738}"_guid},
    {"{2BF98BF5-53B7-4D92-BE3B-16D6E09D2AB5}"_guid, "{654636D6-060A-4405-BB4F-04453747B906}"_guid},
    {"{8BD2BE56-07F5-4E4B-A489-7CC9DCD854E6}"_guid, "{6DC39CB0-AFEB-4F85-9F68-AD0FC88DCBFD}"_guid},
    {"{8251D8BC-69D8-4D8F-B498-D96F6EA04466}"_guid, "{615270B8-0547-461C-B53C-E69F7C7B29DD}"_guid},
};

// Tries the instance's own module first, because a module usually contains the proxies of its components.
CComponentPtr<IComponentBase> CreateProxyInstance(REFGUID proxyId, REFIID interfaceId, IComponentsModule* module,
                                                  IComponentBase* instance)
{
    CComponentPtr<IComponentBase> proxy;
    if (!module || FAILED(module->CreateInstance(proxyId, interfaceId, reinterpret_cast<void**>(&proxy))))
        HRX hr = GetModuleObject()->CreateInstance(proxyId, interfaceId, reinterpret_cast<void**>(&proxy));
    CComponentPtr<IComponentProxy> wrapper;
    HRX hr = proxy.QueryInterface(wrapper);
    hr = wrapper->AttachInstance(instance);
    return proxy;
}

} // namespace

HRESULT HVComponentsCreationSink::OnPostCreation(REFGUID componentId, REFIID interfaceId, IComponentsModule* module,
                                                 IComponentBase* instance, IComponentBase** replacement)
{
    try {
        CheckPointerOrThrow(instance);
        CheckPointerOrThrow(replacement);
        if (*replacement == instance)
            ThrowHR(E_INVALIDARG);
        const auto proxied = std::ranges::find(ProxiedComponents, componentId, &ProxiedComponent::component);
        CComponentPtr<IComponentBase> result = proxied != std::end(ProxiedComponents)
                                                   ? CreateProxyInstance(proxied->proxy, interfaceId, module, instance)
                                                   : CComponentPtr<IComponentBase>(instance);
        *replacement = result.Detach();
        return S_OK;
    } catch (...) {
        LogCurrentException(L"HVComponentsCreationSink::OnPostCreation");
        return ReportCurrentException();
    }
}

CreationSinkSlot& GetCreationSinkSlot()
{
    // Not before main: every component reads the settings, and a failure there would abort the program.
    static CreationSinkSlot& slot = []() -> CreationSinkSlot& {
        static NeverDestroyed<CreationSinkSlot> created;
        created->Install(CreateComponent<ICreationSink, HVComponentsCreationSink>().Get());
        return *created;
    }();
    return slot;
}
