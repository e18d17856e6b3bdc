#include "platform/console.h"

#include "platform/text.h"

#include <poll.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <string>

namespace {

BOOL WriteText(int descriptor, std::wstring_view text)
{
    // A closed pipe must make the write fail, not terminate the program.
    static const auto ignored [[maybe_unused]] = signal(SIGPIPE, SIG_IGN);

    const std::string bytes = BytesFromWide(text);
    for (std::string_view rest = bytes; !rest.empty();) {
        const ssize_t written = write(descriptor, rest.data(), rest.size());
        if (written >= 0) {
            rest.remove_prefix(size_t(written));
        } else if (errno == EAGAIN) { // another program set the shared terminal or pipe to non-blocking
            pollfd output{descriptor, POLLOUT, 0};
            poll(&output, 1, -1);
        } else if (errno != EINTR) {
            return FailWithErrno();
        }
    }
    return TRUE;
}

} // namespace

BOOL WriteConsoleText(std::wstring_view text)
{
    return WriteText(STDOUT_FILENO, text);
}

BOOL WriteConsoleError(std::wstring_view text)
{
    return WriteText(STDERR_FILENO, text);
}
