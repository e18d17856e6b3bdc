// Suppressions for the leak sanitizer: fontconfig keeps its patterns, and D-Bus its connection data, until the process
// exits.

extern "C" const char* __lsan_default_suppressions(); // the sanitizer's own name

const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libdbus\n";
}
