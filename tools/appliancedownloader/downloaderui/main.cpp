#include "common/errorhandling/errorhandling.h"
#include "common/helpers/modulepaths.h"
#include "platform/commandline.h"
#include "platform/environment.h"
#include "platform/registry.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"
#include "tools/appliancedownloader/downloaderui/run.h"

#include <fcntl.h>
#include <malloc.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstring>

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

// The texts, the layouts and the window's library are read from the program's own file.
bool CanReadOwnFile()
{
    constexpr char File[] = "/proc/self/exe";
    if (access(File, R_OK) == 0)
        return true;
    std::fprintf(stderr, "ERROR The program cannot read its own file, %s: %s\n", File, std::strerror(errno));
    return false;
}

// Returns large buffers to the system at once. Otherwise every thread that has saved a long list would keep the memory.
void KeepLittleMemory()
{
    mallopt(M_MMAP_THRESHOLD, 1 << 20);
    mallopt(M_TRIM_THRESHOLD, 2 << 20);
}

} // namespace

int main(int argc, char** argv)
{
    OpenClosedStandardStreams();
    signal(SIGXFSZ, SIG_IGN); // a write beyond the file size limit fails instead of ending the program
    TakeBackAutostart(program_invocation_name);
    if (!CanReadOwnFile())
        return -1;
    KeepLittleMemory();
    SetCommandLine(argc, argv);
    try {
        InitializeTransferThread();
        // The texts of errors come from the program's own message table.
        HRX hr = SetEnvironmentVariableW(L"GS_ErrorHandling_MessageFile", GetModulePath(GetCurrentModule()).c_str());
        const int result = Run();
        if (CSimpleDownloader::AreTransfersLeft())
            _exit(result);
        return result;
    } catch (...) {
        LogCurrentException(L"main");
        return -1;
    }
}
