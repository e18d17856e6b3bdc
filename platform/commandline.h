#pragma once
// The command line of this process.

#include <string>
#include <string_view>
#include <vector>

// Stores the command line as one string, quoted so that SplitCommandLine returns exactly the original arguments.
void SetCommandLine(int argc, char** argv);
std::wstring GetCommandLineText();
std::vector<std::wstring> SplitCommandLine(std::wstring_view commandLine);
std::wstring QuoteArgument(std::wstring_view argument);
