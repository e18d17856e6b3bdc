#include "tests/program/programfixture.h"

#include "common/datalayer/nodefiles.h"
#include "platform/files.h"
#include "platform/text.h"
#include "tools/appliancedownloader/common/cryptohash.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <iterator>
#include <system_error>

namespace {

std::string ReadText(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<char*> Pointers(const std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (const std::string& text : texts)
        pointers.push_back(const_cast<char*>(text.c_str()));
    pointers.push_back(nullptr);
    return pointers;
}

} // namespace

ProgramRun::ProgramRun(const std::vector<std::string>& arguments, const std::vector<std::string>& environment,
                       const std::filesystem::path& scratch, const std::filesystem::path& program)
    : m_scratch(scratch)
{
    std::vector<std::string> variables = environment;
    for (char** variable = environ; *variable; ++variable)
        variables.emplace_back(*variable);

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    constexpr int Flags = O_WRONLY | O_CREAT | O_TRUNC;
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, (scratch / "output").c_str(), Flags, 0600);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, (scratch / "errors").c_str(), Flags, 0600);
    const int error = posix_spawn(&m_process, program.c_str(), &files, nullptr, Pointers(arguments).data(),
                                  Pointers(variables).data());
    posix_spawn_file_actions_destroy(&files);
    if (error != 0)
        throw std::system_error(error, std::generic_category(), program);
}

ProgramRun::~ProgramRun()
{
    Kill();
}

void ProgramRun::Kill()
{
    if (!m_status)
        kill(m_process, SIGKILL);
    Collect(0);
}

bool ProgramRun::IsRunning()
{
    return !Collect(WNOHANG);
}

ProgramResult ProgramRun::Wait()
{
    Collect(0);
    const int code = WIFEXITED(*m_status) ? WEXITSTATUS(*m_status) : 128 + WTERMSIG(*m_status);
    return {code, ReadText(m_scratch / "output"), ReadText(m_scratch / "errors")};
}

bool ProgramRun::Collect(int options)
{
    int status = 0;
    if (!m_status && waitpid(m_process, &status, options) == m_process)
        m_status = status;
    return m_status.has_value();
}

ProgramTest::ProgramTest() : m_root(std::filesystem::temp_directory_path() / "program"), m_target(m_root / "target")
{
    std::filesystem::remove_all(m_root);
    for (const char* folder : {"site", "target", "temp"})
        std::filesystem::create_directories(m_root / folder);
    m_site.emplace(SampleSite::Options{m_root / "site"});
    m_environment = {"GS_WebConfig_BaseURL=" + m_site->GetAddress(), "TMPDIR=" + (m_root / "temp").string()};
}

ProgramTest::~ProgramTest()
{
    m_site.reset();
    std::filesystem::remove_all(m_root);
}

void ProgramTest::Offer(std::vector<SamplePackage> packages)
{
    m_packages = std::move(packages);
    for (SamplePackage& package : m_packages)
        MakeSamplePackage(m_root / "site", package);
    MakePackageList(m_root / "site", m_packages);
}

std::unique_ptr<ProgramRun> ProgramTest::Start(const std::string& guid, const std::filesystem::path& folder)
{
    return std::make_unique<ProgramRun>(std::vector<std::string>{"DownloadManager", "-g", guid, "-p", folder.string()},
                                        m_environment, m_root / "temp");
}

ProgramResult ProgramTest::Download(const std::string& guid, const std::filesystem::path& folder)
{
    return Start(guid, folder)->Wait();
}

void ProgramTest::ExpectImage(const SamplePackage& package) const
{
    const std::filesystem::path image = m_target / package.imageName;
    ASSERT_TRUE(std::filesystem::exists(image));
    EXPECT_EQ(std::filesystem::file_size(image), package.imageSize);
    EXPECT_EQ(Utf8FromWide(Crypto::CalculateFileHashString(PathFromLocal(image.string()), true)), package.imageHash);
    EXPECT_FALSE(std::filesystem::exists(m_target / "VelnoraDownloader"));
}

std::vector<std::string> ProgramTest::WrittenFragments() const
{
    std::vector<std::string> names;
    const std::filesystem::path file = m_target / "VelnoraDownloader/DowloadProgress.xml";
    if (!std::filesystem::exists(file))
        return names;
    const std::vector<HVNodePtr> nodes = LoadNodesFromFile(PathFromLocal(file.string()));
    nodes.at(0).ForEachChild([&](const HVNodePtr& fragment) {
        if (fragment.GetLongAttributeOr(L"State", 0) == 4)
            names.push_back(Utf8FromWide(fragment.GetStringAttribute(L"Name")));
    });
    return names;
}
