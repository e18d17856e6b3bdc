#pragma once
// The states that an application goes through, and the interfaces of the instance "Base.AppExecutionMgr" that takes it
// there. appeventsources.h has those who are told.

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

// "Running(5)"; "<unk>(9)" for a number that is no state.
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
    virtual HRESULT ReportFatalError(const wchar_t* source, IHVNode* errorInfo) = 0; // the first one stays

protected:
    ~IAppExecutionState() = default;
};

// A request that has nothing to do in the current state is a success.
class IAppExecutionControl : public IComponentBase {
public:
    static constexpr GUID InterfaceId = "{C9AAE313-1C4C-4EFB-839B-6C742F6691BE}"_guid;

    virtual HRESULT AppStart() = 0;
    virtual HRESULT AppSetRunning() = 0;
    virtual HRESULT AppStop() = 0;

protected:
    ~IAppExecutionControl() = default;
};
