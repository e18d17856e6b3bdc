#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "platform/environment.h"
#include "platform/modules.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/run.h"

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

namespace {

// A file that is opened while a standard stream is closed takes its place, and the transcript would be written into it.
void OpenClosedStandardStreams()
{
    int file;
    do {
        file = open("/dev/null", O_RDWR);
    } while (file >= 0 && file <= STDERR_FILENO);
    close(file);
}

} // namespace

int main(int argc, char** argv)
{
    OpenClosedStandardStreams();
    mallopt(M_ARENA_MAX, 2); // else every thread that has ever saved the progress keeps memory for it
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
