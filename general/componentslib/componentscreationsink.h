#pragma once
// The modules manager passes every new component to the creation sink, which may replace it with a proxy that wraps it.
// The program's own sink does so for a few components of module libraries.

#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentobject.h"

class ICreationSink : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{90A50111-8294-4E31-9945-D63EE953CB76}"_guid;

    // `instance` is the requested interface. `replacement` must receive the same interface, with a reference for the
    // caller; usually it is the instance itself. `module` is null for a built-in component.
    virtual HRESULT OnPostCreation(REFGUID componentId, REFIID interfaceId, IComponentsModule* module,
                                   IComponentBase* instance, IComponentBase** replacement) = 0;

protected:
    ~ICreationSink() = default;
};

class IComponentProxy : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{4AC46388-52CA-49CF-8AD1-608D3DC241A0}"_guid;

    virtual HRESULT AttachInstance(IComponentBase* instance) = 0; // the proxy holds a reference

protected:
    ~IComponentProxy() = default;
};

class HVComponentsCreationSink : public CComponentObjectBase, public ICreationSink {
public:
    using InterfaceMap = Interfaces<ICreationSink>;

    HRESULT OnPostCreation(REFGUID componentId, REFIID interfaceId, IComponentsModule* module, IComponentBase* instance,
                           IComponentBase** replacement) override;
};

// Holds the process's only sink. It is set on first use and only read afterwards.
class CreationSinkSlot {
public:
    void Install(ICreationSink* sink)
    {
        if (sink)
            m_sink = sink;
    }
    CComponentPtr<ICreationSink> Get() const { return m_sink; }

private:
    CComponentPtr<ICreationSink> m_sink;
};

CreationSinkSlot& GetCreationSinkSlot();
