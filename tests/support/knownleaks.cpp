// Suppressions for the leak sanitizer: fontconfig keeps its patterns, and D-Bus its connection data, until the process
// exits.

extern "C" const char* __lsan_default_suppressions(); // the sanitizer's own name

const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libdbus\n";
}

extern "C" const char* __lsan_default_options();

// Tests compare what the program writes to the standard error. And the sanitizer guesses the size of a loaded library's
// thread-local data from its address, and crashes when the guess is wrong; it finds that data on the heap anyway.
const char* __lsan_default_options()
{
    return "print_suppressions=0:intercept_tls_get_addr=0";
}
