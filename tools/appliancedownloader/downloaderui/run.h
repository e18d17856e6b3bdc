#pragma once
// The program's main body, from the command line to the exit code.

// 0: the package was downloaded, or another window took over. -1: anything else that went wrong. A window that was
// closed normally gives 1.
int Run();
