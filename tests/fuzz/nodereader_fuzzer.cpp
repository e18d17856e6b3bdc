// Feeds the node reader with documents that a fuzzer invents.

#include "platform/environment.h"
#include "tests/datalayer/readandreread.h"

#include <cstdlib>

extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    SetEnvironmentVariableW(L"GS_Logger_MaxSeverity", L"NONE");
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size != 0 && !ReadsAndRereadsTheSame({reinterpret_cast<const char*>(data), size}))
        std::abort();
    return 0;
}
