// The cost of logging: a disabled severity must cost almost nothing, and an enabled line must not block its thread.

#include "common/errorhandling/errorhandling.h"
#include "common/errorhandling/filelogger.h"
#include "platform/environment.h"
#include "platform/files.h"

#include <benchmark/benchmark.h>

namespace {

// Removes the log file's size limit, and deletes the file afterwards.
class UnlimitedLog {
public:
    UnlimitedLog()
    {
        SetEnvironmentVariableW(L"GS_Logger_Path", m_folder.c_str());
        SetEnvironmentVariableW(L"GS_Logger_LogFileSizeThresholdMB", L"0");
        GetLogManager().GetSettings().Refresh();
    }
    ~UnlimitedLog() { DeleteFileW((m_folder + LogFileName()).c_str()); }

private:
    const std::wstring m_folder = GetTempFolder();
};

void DisabledLine(benchmark::State& state)
{
    for (auto _ : state)
        LOG(DBG3, L"Fragment " << state.iterations() << L" written");
}

void DisabledTraceScope(benchmark::State& state)
{
    for (auto _ : state)
        TraceScope trace(DBG3, L"CDownloadMaster::WriteFragment");
}

void EnabledLine(benchmark::State& state)
{
    uint64_t offset = 0;
    for (auto _ : state)
        LOG(INFO, L"Fragment package-1.042 written at " << ++offset << L", 4194304 bytes");
    state.SetItemsProcessed(state.iterations());
}

BENCHMARK(DisabledLine);
BENCHMARK(DisabledTraceScope);
BENCHMARK(EnabledLine)->Threads(1)->Threads(8)->UseRealTime();

} // namespace

int main(int argc, char** argv)
{
    const UnlimitedLog log;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
