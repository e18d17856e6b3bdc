#pragma once
// Runs the real program against a sample site on this machine.

#include "tests/samplesite/samplepackage.h"
#include "tests/samplesite/samplesite.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

struct ProgramResult {
    int exitCode = 0; // 255 for -1; 128 + signal when it was killed
    std::string output;
    std::string errors;
};

class ProgramRun {
public:
    ProgramRun(const std::vector<std::string>& arguments, const std::vector<std::string>& environment,
               const std::filesystem::path& scratch, const std::filesystem::path& program = DOWNLOAD_MANAGER);
    ~ProgramRun(); // kills what still runs

    void Kill();
    bool IsRunning();
    ProgramResult Wait();

private:
    bool Collect(int options);

    std::filesystem::path m_scratch;
    int m_process = -1;
    std::optional<int> m_status;
};

class ProgramTest : public testing::Test {
protected:
    ProgramTest();
    ~ProgramTest() override;

    // Makes the packages and puts them on the site's list.
    void Offer(std::vector<SamplePackage> packages);
    std::unique_ptr<ProgramRun> Start(const std::string& guid, const std::filesystem::path& folder);
    ProgramResult Download(const std::string& guid, const std::filesystem::path& folder);
    ProgramResult Download() { return Download(m_packages.front().guid, m_target); }

    void ExpectImage(const SamplePackage& package) const; // complete and alone in the target folder
    std::vector<std::string> WrittenFragments() const;    // according to the progress file

    const std::filesystem::path m_root;
    const std::filesystem::path m_target;
    std::vector<SamplePackage> m_packages;
    std::optional<SampleSite> m_site;
    std::vector<std::string> m_environment;
};
