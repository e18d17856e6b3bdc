// The command line as one string. Quoting rules: spaces separate arguments, double quotes protect spaces, and
// backslashes are literal except before a double quote, where each pair yields one backslash and a remaining one
// escapes the quote.

#include "platform/commandline.h"
#include "platform/neverdestroyed.h"
#include "platform/text.h"

#include <fstream>

namespace {

std::wstring JoinArguments(const std::vector<std::string>& arguments)
{
    std::wstring line;
    for (const std::string& argument : arguments)
        line += (line.empty() ? L"" : L" ") + QuoteArgument(WideFromBytes(argument));
    return line;
}

// The fallback for log lines written before main calls SetCommandLine, and for programs that never call it.
std::wstring CommandLineOfProcess()
{
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    std::vector<std::string> arguments;
    for (std::string argument; std::getline(file, argument, '\0');)
        arguments.push_back(argument);
    return JoinArguments(arguments);
}

std::wstring& StoredCommandLine()
{
    static NeverDestroyed<std::wstring> line(CommandLineOfProcess());
    return *line;
}

bool IsBlank(wchar_t character)
{
    return character == L' ' || character == L'\t';
}

} // namespace

void SetCommandLine(int argc, char** argv)
{
    StoredCommandLine() = JoinArguments(std::vector<std::string>(argv, argv + argc));
}

std::wstring GetCommandLineText()
{
    return StoredCommandLine();
}

std::vector<std::wstring> SplitCommandLine(std::wstring_view commandLine)
{
    std::vector<std::wstring> arguments;
    bool inArgument = false;
    bool quoted = false;
    for (size_t i = 0; i < commandLine.size(); ++i) {
        if (!quoted && IsBlank(commandLine[i])) {
            inArgument = false;
            continue;
        }
        if (!inArgument)
            arguments.emplace_back();
        inArgument = true;
        std::wstring& argument = arguments.back();

        size_t backslashes = 0;
        while (i + backslashes < commandLine.size() && commandLine[i + backslashes] == L'\\')
            ++backslashes;
        const bool beforeQuote = i + backslashes < commandLine.size() && commandLine[i + backslashes] == L'"';
        if (beforeQuote) {
            i += backslashes;
            argument.append(backslashes / 2, L'\\');
            if (backslashes % 2 != 0)
                argument += L'"';
            else
                quoted = !quoted;
        } else if (backslashes > 0) {
            i += backslashes - 1;
            argument.append(backslashes, L'\\');
        } else {
            argument += commandLine[i];
        }
    }
    return arguments;
}

std::wstring QuoteArgument(std::wstring_view argument)
{
    if (!argument.empty() && argument.find_first_of(L" \t\"") == argument.npos)
        return std::wstring(argument);
    std::wstring quoted = L"\"";
    size_t backslashes = 0;
    for (const wchar_t character : argument) {
        if (character == L'"')
            quoted.append(backslashes + 1, L'\\');
        backslashes = character == L'\\' ? backslashes + 1 : 0;
        quoted += character;
    }
    quoted.append(backslashes, L'\\');
    return quoted + L"\"";
}
