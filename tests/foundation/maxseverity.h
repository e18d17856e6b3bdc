#pragma once
// Sets the level of the log for one test.

#include "common/errorhandling/logmanager.h"
#include "platform/environment.h"

class MaxSeverity {
public:
    explicit MaxSeverity(const wchar_t* name) { Set(name); }
    ~MaxSeverity() { Set(nullptr); }

private:
    static void Set(const wchar_t* name)
    {
        SetEnvironmentVariableW(L"GS_Logger_MaxSeverity", name);
        GetLogManager().GetSettings().Refresh();
    }
};
