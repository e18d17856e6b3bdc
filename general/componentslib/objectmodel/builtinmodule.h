#pragma once
// The module object of the program or module library that links this code.

#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentsmodule.h"

#include <atomic>
#include <map>
#include <mutex>

// One for each module, never released. Its lock count is the number of live components that the module's code has
// created.
class MODULE_LOCAL CBuiltInComponentsModule final : public IComponentsModule {
public:
    // Both do nothing and return 0xFFFFFFFF.
    uint32_t AddRef() override;
    uint32_t Release() override;
    HRESULT QueryInterface(REFIID id, void** out) override;

    HRESULT Initialize() override;
    HRESULT Shutdown() override; // logs the components that are still alive, when they are tracked
    uint32_t Lock() override;
    uint32_t Unlock() override;
    HRESULT IsLocked(BOOL* out) override;
    HRESULT CreateInstance(REFGUID componentId, REFIID interfaceId, void** out) override;

    void RegisterComponent(REFGUID componentId, ComponentCreator creator); // the first registration of an id wins
    void UnregisterComponent(REFGUID componentId);

private:
    std::atomic<int32_t> m_lockCount{0};
    std::mutex m_mutex;
    std::map<GUID, ComponentCreator, GuidLess> m_components;
};

MODULE_LOCAL CBuiltInComponentsModule& GetBuiltInModuleObject();
