// Suppressions for the leak sanitizer: fontconfig keeps its patterns, and D-Bus its connection data, until the process
// exits.

extern "C" const char* __lsan_default_suppressions(); // the sanitizer's own name

const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libdbus\n";
}

extern "C" const char* __lsan_default_options();

// Tests compare what the program writes to the standard error.
const char* __lsan_default_options()
{
    return "print_suppressions=0";
}
