#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "platform/environment.h"
#include "platform/modules.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/run.h"

int main(int argc, char** argv)
{
    SetCommandLine(argc, argv);
    try {
        InitializeTransferThread();
        // The texts of errors come from the program's own message table.
        HRX hr = SetEnvironmentVariableW(L"GS_ErrorHandling_MessageFile", GetModulePath(GetCurrentModule()).c_str());
        return Run();
    } catch (...) {
        LogCurrentException(L"main");
        return -1;
    }
}
