#include "tools/appliancedownloader/downloaderui/commandline.h"

#include "platform/commandline.h"

namespace {

bool IsKeyCharacter(wchar_t character)
{
    const wchar_t lower = wchar_t(character | 0x20);
    return (lower >= L'a' && lower <= L'z') || (character >= L'0' && character <= L'9');
}

} // namespace

CmdLineParser::CmdLineParser(std::wstring usageText, wchar_t prefix)
    : m_prefix(prefix)
    , m_usageText(std::move(usageText))
{
}

void CmdLineParser::Parse(const std::vector<std::wstring>& arguments)
{
    if (!arguments.empty())
        m_programName = arguments[0].substr(arguments[0].rfind(L'\\') + 1);
    ParseUsage();
    if (arguments.size() <= m_requiredArguments.size())
        throw CmdLineError{L"insufficient number of arguments", L""};
    FillRequiredArguments(arguments);
    ReadOptions(arguments, m_requiredArguments.size() + 1);
}

std::wstring CmdLineParser::GetValue(const std::wstring& key, const std::wstring& defaultValue) const
{
    const auto option = m_optionValues.find(key);
    return option == m_optionValues.end() ? defaultValue : option->second;
}

bool CmdLineParser::HasOption(const std::wstring& key) const
{
    return m_optionValues.contains(key);
}

void CmdLineParser::ParseUsage()
{
    const std::wstring endOfHead = {L'[', m_prefix, L'\n'};
    const size_t tail = std::min(m_usageText.find_first_of(endOfHead), m_usageText.size());
    ParseRequiredArgs(m_usageText.substr(0, tail));
    ParseOptionKeys(m_usageText.substr(tail));
}

void CmdLineParser::ParseRequiredArgs(const std::wstring& declarations)
{
    for (size_t start = 0; (start = declarations.find(L'<', start)) != declarations.npos;) {
        const size_t end = declarations.find(L'>', start);
        if (end == declarations.npos)
            throw CmdLineError{L"Required arguments declaration error", L""};
        m_requiredArguments.emplace(declarations.substr(start + 1, end - start - 1), L"");
        start = end + 1;
    }
}

void CmdLineParser::ParseOptionKeys(const std::wstring& declarations)
{
    for (size_t start = 0; (start = declarations.find(m_prefix, start)) != declarations.npos;) {
        size_t end = ++start;
        while (end < declarations.size() && IsKeyCharacter(declarations[end]))
            ++end;
        m_declaredKeys.insert(declarations.substr(start, end - start));
        start = end;
    }
}

void CmdLineParser::FillRequiredArguments(const std::vector<std::wstring>& arguments)
{
    size_t next = 1;
    for (auto& [name, value] : m_requiredArguments) {
        const std::wstring& argument = arguments[next++];
        if (IsOption(argument))
            throw CmdLineError{L"unexpected option key", argument};
        value = argument;
    }
}

void CmdLineParser::ReadOptions(const std::vector<std::wstring>& arguments, size_t first)
{
    for (size_t i = first; i < arguments.size(); ++i) {
        if (!IsOption(arguments[i]))
            throw CmdLineError{L"option expected instead of", arguments[i]};
        const std::wstring key = arguments[i].substr(1);
        if (!m_declaredKeys.contains(key))
            throw CmdLineError{L"unknown option", key};
        const bool hasValue = i + 1 < arguments.size() && !IsOption(arguments[i + 1]);
        if (!m_optionValues.emplace(key, hasValue ? arguments[++i] : L"").second)
            throw CmdLineError{L"duplicate option", key};
    }
}

bool CmdLineParser::IsOption(const std::wstring& argument) const
{
    return argument.starts_with(m_prefix);
}

CmdLineParser ParseCommandLine(const wchar_t* usageText, wchar_t prefix)
{
    CmdLineParser parser(usageText, prefix);
    parser.Parse(SplitCommandLine(GetCommandLineText()));
    return parser;
}
