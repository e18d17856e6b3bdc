// Starting other programs.

#include "platform/environment.h"
#include "platform/files.h"
#include "platform/shell.h"
#include "platform/text.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <csignal>
#include <future>
#include <thread>

namespace {

std::vector<char*> Pointers(std::vector<std::string>& texts)
{
    std::vector<char*> pointers;
    for (std::string& text : texts)
        pointers.push_back(text.data());
    pointers.push_back(nullptr);
    return pointers;
}

// Isolates the new program from this process: a new session, no inherited files, and default signal handling.
class SpawnSettings {
public:
    SpawnSettings(int output, const std::wstring& folder)
    {
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
        if (output < 0)
            posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
        else
            posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
        if (!folder.empty())
            posix_spawn_file_actions_addchdir_np(&actions, LocalPath(folder).c_str());
        posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);

        sigset_t none;
        sigemptyset(&none);
        sigset_t pipe = none;
        sigaddset(&pipe, SIGPIPE);
        posix_spawnattr_init(&attributes);
        posix_spawnattr_setsigmask(&attributes, &none);
        posix_spawnattr_setsigdefault(&attributes, &pipe);
        posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    }
    SpawnSettings(const SpawnSettings&) = delete;
    SpawnSettings& operator=(const SpawnSettings&) = delete;
    ~SpawnSettings()
    {
        posix_spawnattr_destroy(&attributes);
        posix_spawn_file_actions_destroy(&actions);
    }

    posix_spawn_file_actions_t actions;
    posix_spawnattr_t attributes;
};

// Returns 0 and sets the last error if the program cannot be started. With `output` -1 its output is discarded.
pid_t Spawn(const std::wstring& program, const std::vector<std::wstring>& arguments, int output,
            const std::wstring& folder = {})
{
    std::vector<std::string> texts = {LocalPath(program)};
    for (const std::wstring& argument : arguments)
        texts.push_back(BytesFromWide(argument));
    std::vector<std::string> variables = EnvironmentBlock();

    const SpawnSettings settings(output, folder);
    pid_t process = 0;
    const int error = program.empty()
                          ? ENOENT
                          : posix_spawnp(&process, texts[0].c_str(), &settings.actions, &settings.attributes,
                                         Pointers(texts).data(), Pointers(variables).data());
    if (error != 0) {
        FailWith(Win32FromErrno(error));
        return 0;
    }
    return process;
}

int WaitForExit(pid_t process)
{
    int status = 0;
    while (waitpid(process, &status, 0) < 0 && errno == EINTR) {
    }
    return status;
}

// False when the program did not close its output in time.
bool ReadToEnd(int file, std::string& output)
{
    using namespace std::chrono;
    const auto deadline = steady_clock::now() + seconds(5);
    for (;;) {
        const auto left = duration_cast<milliseconds>(deadline - steady_clock::now()).count();
        pollfd input{file, POLLIN, 0};
        if (left <= 0 || (poll(&input, 1, int(left)) < 0 && errno != EINTR))
            return false;
        if (input.revents == 0)
            continue;
        char buffer[4096];
        const ssize_t size = read(file, buffer, sizeof(buffer));
        if (size <= 0)
            return size == 0;
        output.append(buffer, size_t(size));
    }
}

} // namespace

BOOL StartProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, DWORD watched,
                  const std::wstring& folder)
{
    const pid_t process = Spawn(program, arguments, -1, folder);
    if (process == 0)
        return FALSE;
    std::packaged_task<int()> wait([process] { return WaitForExit(process); });
    std::future<int> status = wait.get_future();
    std::thread(std::move(wait)).detach(); // reap the child, or it remains a zombie
    const bool ended = watched != 0 && status.wait_for(std::chrono::milliseconds(watched)) == std::future_status::ready;
    return ended && status.get() != 0 ? FailWith(ERROR_GEN_FAILURE) : TRUE;
}

BOOL RunProgram(const std::wstring& program, const std::vector<std::wstring>& arguments, std::string& output)
{
    output.clear();
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return FailWithErrno();
    const pid_t process = Spawn(program, arguments, ends[1]);
    close(ends[1]);
    const bool complete = process != 0 && ReadToEnd(ends[0], output);
    close(ends[0]);
    if (process == 0)
        return FALSE;
    if (!complete)
        kill(process, SIGKILL);
    const int status = WaitForExit(process);
    if (!complete)
        return FailWith(ERROR_TIMEOUT);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0 ? TRUE : FailWith(ERROR_GEN_FAILURE);
}
