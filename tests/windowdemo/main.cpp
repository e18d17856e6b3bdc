// Shows every kind of window that the layer has, to look at and to try by hand. It writes what happens to standard
// output.

#include "demowindow.h"
#include "look.h"

#include "platform/text.h"

#include <cstdio>

int main()
{
    BufferedPaintInit();
    CMessageLoop loop;
    DemoWindow window(loop);
    if (!window.Open()) {
        const DWORD error = GetLastError();
        std::fprintf(stderr, "There is no window: error %u. %s\n", error, Utf8FromWide(SystemMessage(error)).c_str());
        return 1;
    }
    UpdateWindow(window.GetWindowHandle());
    Report(L"ready");
    return loop.Run();
}
