#pragma once
// Every component that the modules manager creates passes the creation sink, which may put another one in its place: a
// proxy that wraps it. The program's own sink does so for a few components of module libraries.

#include "common/helpers/componentptr.h"
#include "general/componentslib/objectmodel/componentobject.h"

class ICreationSink : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{90A50111-8294-4E31-9945-D63EE953CB76}"_guid;

    // `instance` is the interface that was asked for, and so must be what `replacement` receives, with a reference for
    // the caller: mostly the instance itself. The module is null for a component of the program.
    virtual HRESULT OnPostCreation(REFGUID componentId, REFIID interfaceId, IComponentsModule* module,
                                   IComponentBase* instance, IComponentBase** replacement) = 0;

protected:
    ~ICreationSink() = default;
};

class IComponentProxy : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{4AC46388-52CA-49CF-8AD1-608D3DC241A0}"_guid;

    virtual HRESULT AttachInstance(IComponentBase* instance) = 0; // the proxy keeps the instance

protected:
    ~IComponentProxy() = default;
};

class HVComponentsCreationSink : public CComponentObjectBase, public ICreationSink {
public:
    using InterfaceMap = Interfaces<ICreationSink>;

    HRESULT OnPostCreation(REFGUID componentId, REFIID interfaceId, IComponentsModule* module, IComponentBase* instance,
                           IComponentBase** replacement) override;
};

// The place of the process's one sink. It is filled before main and only read while the program runs.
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
