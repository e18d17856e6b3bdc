#pragma once
// A component whose behaviour in each call is supplied by the test.

#include "general/componentslib/appeventsources.h"
#include "general/componentslib/objectmodel/componentobject.h"

#include <functional>

struct ProbeCalls {
    std::function<HRESULT()> shutdown = [] { return S_OK; };
    std::function<HRESULT(int32_t state)> newAppState = [](int32_t) { return S_OK; };
    std::function<void()> destroyed = [] {};
};

class CProbe : public CComponentObjectBase,
               public IShutdown,
               public IAppEventsSubscriber,
               public CWeakRefSourceImpl<CProbe> {
public:
    using InterfaceMap = Interfaces<IShutdown, IAppEventsSubscriber, IWeakRefSource>;

    explicit CProbe(ProbeCalls calls = {}) : m_calls(std::move(calls)) { ++alive; }
    ~CProbe() override
    {
        m_calls.destroyed();
        --alive;
    }

    HRESULT Shutdown() override { return m_calls.shutdown(); }
    HRESULT OnNewAppState(int32_t state) override { return m_calls.newAppState(state); }

    static inline std::atomic<int> alive{0};

private:
    const ProbeCalls m_calls;
};

inline CComponentPtr<IComponentBase> MakeProbe(ProbeCalls calls = {})
{
    return {CreateComponent<CComponentObjectBase, CProbe>(std::move(calls)).Detach(), true};
}
