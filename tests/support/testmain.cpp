// Gives each test program a home of its own, so that no test sees the user's settings or another test's files.

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <regex>
#include <string>

#include <sys/stat.h>
#include <unistd.h>

namespace {

// Removes the user's settings for the program, for Qt and for proxies.
void RemoveUserVariables()
{
    const std::regex pattern("GS_.*|QT_(?!QPA_PLATFORM$).*|.*_proxy", std::regex::icase);
    for (char** variable = environ; *variable;) {
        const std::string name(*variable, strcspn(*variable, "="));
        if (std::regex_match(name, pattern))
            unsetenv(name.c_str()); // the next variable takes its place
        else
            ++variable;
    }
}

class PrivateHome {
public:
    PrivateHome()
    {
        umask(022); // where it is 002, the temporary folder counts as shared, and the log lies elsewhere
        RemoveUserVariables();
        // The name is short because the path of a socket may have only 107 characters.
        std::string folder = (std::filesystem::temp_directory_path() / "dm-XXXXXX").string();
        m_folder = mkdtemp(folder.data());
        for (const char* name : {"config", "run", "tmp", "home", "home/Downloads"})
            std::filesystem::create_directory(m_folder / name);
        std::filesystem::permissions(m_folder / "run", std::filesystem::perms::owner_all);
        Set("XDG_CONFIG_HOME", "config");
        Set("XDG_RUNTIME_DIR", "run");
        Set("VELNORA_LOCK_FOLDER", "run");
        Set("TMPDIR", "tmp");
        Set("HOME", "home");
        setenv("LC_ALL", "C.UTF-8", 1); // the user's language may have other digits and dates
    }

    ~PrivateHome()
    {
        std::error_code ignored;
        std::filesystem::remove_all(m_folder, ignored);
    }

private:
    void Set(const char* variable, const char* name) { setenv(variable, (m_folder / name).c_str(), 1); }

    std::filesystem::path m_folder;
};

// Static objects of the program under test read the environment before main: the home must be created before them.
__attribute__((init_priority(101))) PrivateHome home;

} // namespace

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
