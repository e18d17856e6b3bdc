#pragma once
// The root of the components library while it is initialised. It creates the other managers, registers them as named
// instances of the scope "Base", and loads their configuration. It is the instance "Base.ComponentsMgr".

#include "general/componentslib/componentmanagers.h"
#include "general/componentslib/modulesmanager.h"
#include "general/componentslib/objectmodel/componentobject.h"
#include "general/datalayer/hvstorage.h"

#include <string>

// Any thread may call the operations. The library state determines their order during start-up and shutdown.
class CComponentsMgr : public CComponentObjectBase, public IComponentsMgr, public CWeakRefSourceImpl<CComponentsMgr> {
public:
    // Other modules find the object behind the interface by this id.
    static constexpr GUID InterfaceId = "{1BF3DDBE-BCE5-4441-9496-C19C4C97FDE4}"_guid;
    using InterfaceMap = Interfaces<IComponentsMgr, IWeakRefSource, CComponentsMgr>;

    explicit CComponentsMgr(uint32_t options) : m_options(options) {} // ComponentsLibOptions

    HRESULT FinalConstruct();

    // Stops the application, leaves every scope and unloads the libraries. A step that fails does not stop the others.
    HRESULT Shutdown() override;
    // Each call adds to the existing configuration.
    HRESULT LoadConfiguration(IHVNode* configuration) override;
    HRESULT CreateInstance(REFGUID componentId, IHVNode* configuration, REFIID interfaceId, void** out) override;
    HRESULT CreateInstanceByAlias(const wchar_t* alias, IHVNode* configuration, REFIID interfaceId,
                                  void** out) override;
    HRESULT SetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, IComponentBase* instance, uint32_t flags,
                             IComponentBase** previous) override;
    HRESULT GetNamedInstance(const wchar_t* name, const wchar_t* scopeTag, REFIID interfaceId, void** out) override;

private:
    void LoadIntoStorage(const HVNodePtr& configuration, IHVStorage* storage) const;

    const uint32_t m_options;
    // Set by FinalConstruct, before the object is shared.
    CComponentPtr<IModulesManager> m_modulesManager;
    CComponentPtr<INamedInstanceMgr> m_namedInstanceMgr;
    CComponentPtr<IComponentBase> m_baseScopeGuard;
};

// Returns the configuration file next to the program or this library: "<full path>.hvconf", or else "Default.hvconf".
// Throws ERROR_FILE_NOT_FOUND as HRX.
std::wstring GetDefaultHVConfigFile();
