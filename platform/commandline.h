#pragma once
// The command line of this process.

#include <string>
#include <string_view>
#include <vector>

// The command line as one text, built so that SplitCommandLine gives the arguments back exactly.
void SetCommandLine(int argc, char** argv);
std::wstring GetCommandLineText();
std::vector<std::wstring> SplitCommandLine(std::wstring_view commandLine);
std::wstring QuoteArgument(std::wstring_view argument);
