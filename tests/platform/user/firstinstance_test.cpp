// A second instance of the program finds the first instance's window and restores it.

#include "windowfixture.h"

#include "platform/clock.h"
#include "platform/namedmutex.h"

#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// The second instance has no display and no window, only a class name. Returns the step that failed.
int RestoreOtherInstance()
{
    const HWND window = FindWindowW(L"TestWindow", nullptr);
    if (!window)
        return 1;
    if (!IsIconic(window) || !IsWindowVisible(window))
        return 2;
    if (!ShowWindow(window, SW_RESTORE))
        return 3;
    return SetForegroundWindow(window) && !FindWindowW(L"Unknown", nullptr) ? 0 : 4;
}

TEST(FirstInstance, IsFoundAndRestored)
{
    int start[2];
    ASSERT_EQ(pipe(start), 0);
    const pid_t second = fork(); // before there is any window that it would inherit
    if (second == 0) {
        char ready;
        _exit(read(start[0], &ready, 1) == 1 ? RestoreOtherInstance() : 5);
    }
    FakeHost::Install();
    const HWND window = TestWindows::Create(WS_OVERLAPPED | WS_VISIBLE, nullptr);
    ShowWindow(window, SW_MINIMIZE);
    // The first instance temporarily runs out of file descriptors.
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    const rlimit none{0, files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    EXPECT_EQ(write(start[1], "!", 1), 1);
    Sleep(100);
    setrlimit(RLIMIT_NOFILE, &files);
    int status = -1;
    waitpid(second, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 0);
    RunUntilIdle();
    EXPECT_FALSE(IsIconic(window));
    DestroyWindow(window);
}

TEST(FirstInstance, IsNotAwaitedForeverWhenItHangs)
{
    sockaddr_un address{AF_UNIX, {}};
    (GetRuntimeFolder() + "/Hanging.window").copy(address.sun_path, sizeof address.sun_path - 1);
    const int listener = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    ASSERT_EQ(bind(listener, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    ASSERT_EQ(listen(listener, 0), 0); // one place in its queue
    EXPECT_FALSE(FindWindowW(L"Hanging", nullptr));
    EXPECT_FALSE(FindWindowW(L"Hanging", nullptr));
    close(listener);
    unlink(address.sun_path);
}

} // namespace
