// What the leak sanitizer is to pass over: fontconfig keeps its patterns until the process ends, and D-Bus what it has
// of a connection.

extern "C" const char* __lsan_default_suppressions(); // the sanitizer's own name

const char* __lsan_default_suppressions()
{
    return "leak:libfontconfig\nleak:libdbus\n";
}
