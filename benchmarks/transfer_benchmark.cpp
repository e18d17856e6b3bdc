// How fast a package comes in over the loopback interface: the transfer of its fragments against curl, aria2c and plain
// copying, and the whole job against hashing the image once. Everything is measured turn by turn in one run, so that
// the ratios hold on any machine. Needs the packages curl and aria2. "--https" encrypts, "--job" measures only
// the whole job, and a number sets the rounds.

#include "common/errorhandling/errorhandling.h"
#include "platform/files.h"
#include "platform/text.h"
#include "tests/samplesite/samplepackage.h"
#include "tests/samplesite/samplesite.h"
#include "tools/appliancedownloader/common/cryptohash.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/downloadjob.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/httpclients.h"
#include "tools/appliancedownloader/downloaderui/downloadmaster/simpledownloader.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <functional>
#include <iostream>
#include <iterator>
#include <stdexcept>
#include <thread>

namespace {

constexpr unsigned FragmentCount = 64;
constexpr uint64_t FragmentSize = 16 << 20;
constexpr unsigned Workers = 3;

std::string FragmentName(unsigned number)
{
    char name[32];
    snprintf(name, sizeof(name), "fragment-%04u", number);
    return name;
}

// The site runs in a process of its own, so that its work does not count as ours.
class SiteProcess {
public:
    SiteProcess(const std::filesystem::path& folder, bool encrypted)
    {
        int toParent[2];
        int toChild[2];
        if (pipe(toParent) != 0 || pipe(toChild) != 0 || (m_process = fork()) < 0)
            throw std::runtime_error("cannot start the site");
        if (m_process == 0) {
            close(toChild[1]);
            Serve(folder, encrypted, toParent[1], toChild[0]);
        }
        close(toParent[1]);
        close(toChild[0]);
        m_stop = toChild[1];
        char reply[1024] = {};
        if (read(toParent[0], reply, sizeof(reply) - 1) <= 0)
            throw std::runtime_error("the site did not start");
        close(toParent[0]);
        const std::string text = reply;
        m_address = text.substr(0, text.find('\n'));
        m_certificate = text.substr(text.find('\n') + 1);
    }
    ~SiteProcess()
    {
        close(m_stop);
        waitpid(m_process, nullptr, 0);
    }
    SiteProcess(const SiteProcess&) = delete;
    SiteProcess& operator=(const SiteProcess&) = delete;

    const std::string& GetAddress() const { return m_address; }
    const std::string& GetCertificate() const { return m_certificate; }

private:
    [[noreturn]] static void Serve(const std::filesystem::path& folder, bool encrypted, int reply, int stop)
    {
        {
            SampleSite site({folder, 0, encrypted});
            const std::string text = site.GetAddress() + "\n" + site.GetCertificateFile().string();
            if (write(reply, text.data(), text.size()) > 0) {
                char nothing;
                while (read(stop, &nothing, 1) > 0) {
                }
            }
        }
        _exit(0);
    }

    pid_t m_process = -1;
    int m_stop = -1;
    std::string m_address;
    std::string m_certificate;
};

void FetchWithWorkers(const std::string& address, const std::filesystem::path& folder)
{
    std::atomic<unsigned> next = 1;
    const std::atomic<bool> stop = false;
    std::vector<std::thread> workers;
    for (unsigned i = 0; i < Workers; ++i)
        workers.emplace_back([&] {
            for (unsigned number; (number = next++) <= FragmentCount;) {
                CSimpleDownloader downloader;
                if (!downloader.DownloadFileEx(WideFromUtf8(address + FragmentName(number)),
                                               PathFromLocal(folder.string()), stop))
                    std::cerr << "fragment " << number << " failed\n";
            }
        });
    for (std::thread& worker : workers)
        worker.join();
}

void Run(const std::string& command)
{
    if (std::system(command.c_str()) != 0)
        throw std::runtime_error("failed: " + command);
}

void FetchWithCurl(const std::string& address, const std::filesystem::path& folder)
{
    std::ofstream list(folder / "list");
    for (unsigned number = 1; number <= FragmentCount; ++number)
        list << "url=" << address << FragmentName(number) << "\noutput=" << (folder / FragmentName(number)).string()
             << "\n";
    list.close();
    const char* certificate = getenv("SSL_CERT_FILE");
    Run("curl --parallel --parallel-max " + std::to_string(Workers) +
        (certificate ? " --cacert " + std::string(certificate) : "") + " --config " + (folder / "list").string() +
        " 2> /dev/null");
}

void FetchWithAria2(const std::string& address, const std::filesystem::path& folder)
{
    std::ofstream list(folder / "list");
    for (unsigned number = 1; number <= FragmentCount; ++number)
        list << address << FragmentName(number) << "\n";
    list.close();
    const char* certificate = getenv("SSL_CERT_FILE");
    Run("aria2c --quiet --file-allocation=none --split=1 --max-connection-per-server=" + std::to_string(Workers) +
        " --max-concurrent-downloads=" + std::to_string(Workers) +
        (certificate ? " --ca-certificate=" + std::string(certificate) : "") + " --dir=" + folder.string() +
        " --input-file=" + (folder / "list").string());
}

struct SilentObserver final : DownloadObserver {
    void OnStarted(uint64_t) override {}
    void OnProgress(uint64_t, bool) override {}
};

// From the download list to the checked image, as a front end does it.
void DownloadPackage(const std::string& address, const std::filesystem::path& folder)
{
    DownloadParams params;
    params.DestFolder = PathFromLocal(folder.string());
    params.ListURL = WideFromUtf8(address + "DownloadList.zip");
    SilentObserver observer;
    if (DownloadJob(params).Run(observer, std::chrono::milliseconds(250)) != DownloadOutcome::Completed)
        throw std::runtime_error("the download failed");
}

struct Contestant {
    const char* name;
    std::function<void(const std::string& address, const std::filesystem::path& folder)> fetch;
    std::vector<double> times = {}; // seconds, one for each round
};

double Measure(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double Median(std::vector<double> values)
{
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// Compared round by round, so that a busy machine disturbs both sides alike.
double MedianRatio(const std::vector<double>& times, const std::vector<double>& others)
{
    std::vector<double> ratios;
    std::ranges::transform(times, others, std::back_inserter(ratios), std::divides());
    return Median(ratios);
}

void MeasureTransfer(Contestant& contestant, const std::string& address, const std::filesystem::path& folder)
{
    std::filesystem::create_directory(folder);
    contestant.times.push_back(Measure([&] { contestant.fetch(address, folder); }));
    for (unsigned number = 1; number <= FragmentCount; ++number)
        if (std::filesystem::file_size(folder / FragmentName(number)) != FragmentSize)
            throw std::runtime_error(std::string(contestant.name) + " left a fragment incomplete");
    std::filesystem::remove_all(folder);
}

// Replaces the site's package.
SamplePackage MakePackage(const std::filesystem::path& root, unsigned fragments)
{
    SamplePackage package;
    package.imageSize = FragmentCount * FragmentSize;
    package.fragmentSize = package.imageSize / fragments;
    std::filesystem::remove_all(root / package.folder);
    MakeSamplePackage(root, package);
    sync(); // otherwise the first round pays for writing it out
    return package;
}

void CompareTransfers(const std::filesystem::path& root, const std::string& siteAddress, int rounds)
{
    const SamplePackage package = MakePackage(root, FragmentCount);
    const std::string address = siteAddress + package.folder + "/";
    Contestant contestants[] = {{"DownloadManager", FetchWithWorkers},
                                {"curl --parallel", FetchWithCurl},
                                {"aria2c", FetchWithAria2},
                                {"cp", [&](const std::string&, const std::filesystem::path& folder) {
                                     Run("cp " + (root / package.folder / "fragment-*").string() + " " +
                                         folder.string());
                                 }}};
    for (int round = 0; round < rounds; ++round)
        for (Contestant& contestant : contestants)
            MeasureTransfer(contestant, address, root / "fetched");

    printf("%u fragments of %llu MiB, %u at a time, median of %d rounds\n", FragmentCount,
           static_cast<unsigned long long>(FragmentSize >> 20), Workers, rounds);
    for (const Contestant& contestant : contestants)
        printf("%-16s %6.0f MiB/s   DownloadManager is %.2f times as fast\n", contestant.name,
               double(package.imageSize >> 20) / Median(contestant.times),
               MedianRatio(contestant.times, contestants[0].times));
}

void CompareJobWithHashing(const std::filesystem::path& root, const std::string& siteAddress, unsigned fragments,
                           int rounds)
{
    const SamplePackage package = MakePackage(root, fragments);
    const std::filesystem::path folder = root / "fetched";
    const std::wstring image = PathFromLocal((folder / package.imageName).string());
    std::vector<double> jobTimes;
    std::vector<double> processorTimes;
    std::vector<double> hashTimes;
    for (int round = 0; round < rounds; ++round) {
        std::filesystem::create_directory(folder);
        const std::clock_t start = std::clock();
        jobTimes.push_back(Measure([&] { DownloadPackage(siteAddress + package.folder + "/", folder); }));
        processorTimes.push_back(double(std::clock() - start) / CLOCKS_PER_SEC);
        hashTimes.push_back(Measure([&] { Crypto::CalculateFileHashString(image, true); }));
        std::filesystem::remove_all(folder);
    }
    printf("the whole job, %4u fragments: %.2f s (processor %.2f s), %.2f times as long as hashing the image once\n",
           fragments, Median(jobTimes), Median(processorTimes), MedianRatio(jobTimes, hashTimes));
}

struct Options {
    bool encrypted = false;
    bool jobOnly = false;
    int rounds = 5;
};

void Compare(const std::filesystem::path& root, const Options& options)
{
    const SiteProcess site(root, options.encrypted);
    if (options.encrypted)
        setenv("SSL_CERT_FILE", site.GetCertificate().c_str(), 1);
    InitializeTransferThread();

    if (!options.jobOnly)
        CompareTransfers(root, site.GetAddress(), options.rounds);
    for (const unsigned fragments : {64, 1024, 8192})
        CompareJobWithHashing(root, site.GetAddress(), fragments, options.rounds);
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    printf("peak memory of this process: %lld MiB\n", static_cast<long long>(usage.ru_maxrss) / 1024);
}

} // namespace

int main(int argc, char** argv)
{
    Options options;
    for (int i = 1; i < argc; ++i)
        if (std::string(argv[i]) == "--https")
            options.encrypted = true;
        else if (std::string(argv[i]) == "--job")
            options.jobOnly = true;
        else
            options.rounds = std::max(1, atoi(argv[i]));

    std::string folder = (std::filesystem::temp_directory_path() / "transfer-benchmark-XXXXXX").string();
    int result = 1;
    try {
        if (!mkdtemp(folder.data()))
            throw std::runtime_error("no temporary folder");
        setenv("XDG_CONFIG_HOME", folder.c_str(), 1); // where the engine registers an unfinished download
        Compare(folder, options);
        result = 0;
    } catch (...) {
        std::cerr << Utf8FromWide(CurrentExceptionText().description) << "\n";
    }
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
    return result;
}
