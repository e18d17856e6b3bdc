#pragma once
// The application's states, and the interfaces of the instance "Base.AppExecutionMgr", which changes them. The
// subscriber interfaces are in appeventsources.h.

#include "general/componentslib/objectmodel/componentbase.h"

#include <string>

enum AppExecutionState : int32_t {
    AppInitial = 0,
    AppInitializing = 1,
    AppInitialized = 2,
    AppStarting = 3,
    AppStarted = 4,
    AppRunning = 5,
    AppStopping = 6,
    AppStopped = 7,
};

// "Running(5)"; "<unk>(9)" for an unknown state.
std::wstring AppExecutionStateText(int32_t state);

enum AppErrorState : int32_t {
    AppWithoutError = 0,
    AppRecoverableError = 1, // at least one source has reported an error and not cleared it yet
    AppFatalError = 2,       // until the next start
};

class IAppExecutionState : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{70C725B1-8938-4F17-9C86-2675E8445A98}"_guid;

    virtual HRESULT GetCurrentAppState(int32_t* state) = 0;
    // Each source has one active error at a time; null clears it. The node is copied.
    virtual HRESULT ReportRecoverableError(const wchar_t* source, IHVNode* errorInfo) = 0;
    virtual HRESULT ReportFatalError(const wchar_t* source, IHVNode* errorInfo) = 0; // the first is kept

protected:
    ~IAppExecutionState() = default;
};

// A request that needs no action in the current state succeeds.
class IAppExecutionControl : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{C9AAE313-1C4C-4EFB-839B-6C742F6691BE}"_guid;

    virtual HRESULT AppStart() = 0;
    virtual HRESULT AppSetRunning() = 0;
    virtual HRESULT AppStop() = 0;

protected:
    ~IAppExecutionControl() = default;
};
