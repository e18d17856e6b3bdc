// For programs that click at random: links and slots can start other programs. The platform starts all of them through
// this function, so replacing it keeps them from running.

#include <spawn.h>

#include <cerrno>

extern "C" int posix_spawnp(pid_t*, const char*, const posix_spawn_file_actions_t*, const posix_spawnattr_t*,
                            char* const*, char* const*)
{
    return EPERM;
}
