#pragma once
// The program's main body, from the command line to the exit code.

// Returns 0 when the console has downloaded the package or another instance shows its window, 1 when the window was
// closed normally, and -1 on failure.
int Run();
