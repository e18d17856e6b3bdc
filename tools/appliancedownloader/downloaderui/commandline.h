#pragma once
// The program's command line, declared by its own usage text.
//
//     "<source> <target> [-v] [-o FILE]" declares two required arguments and the options v and o.
//
// An option may be followed by one value, is given at most once, and is compared exactly.

#include <map>
#include <set>
#include <string>
#include <vector>

struct CmdLineError {
    std::wstring message;
    std::wstring argument; // what the message is about; may be empty
};

class CmdLineParser {
public:
    CmdLineParser(std::wstring usageText, wchar_t prefix);

    // The first argument is the program. Throws CmdLineError.
    void Parse(const std::vector<std::wstring>& arguments);

    std::wstring GetValue(const std::wstring& key, const std::wstring& defaultValue) const;
    bool HasOption(const std::wstring& key) const; // given, with or without a value
    const std::wstring& GetProgramName() const { return m_programName; }
    // Required arguments are filled in the order of their names.
    const std::map<std::wstring, std::wstring>& GetRequiredArguments() const { return m_requiredArguments; }

private:
    void ParseUsage();
    void ParseRequiredArgs(const std::wstring& declarations);
    void ParseOptionKeys(const std::wstring& declarations);
    void FillRequiredArguments(const std::vector<std::wstring>& arguments);
    void ReadOptions(const std::vector<std::wstring>& arguments, size_t first);
    bool IsOption(const std::wstring& argument) const;

    wchar_t m_prefix;
    std::wstring m_usageText;
    std::wstring m_programName;
    std::map<std::wstring, std::wstring> m_optionValues;
    std::map<std::wstring, std::wstring> m_requiredArguments;
    std::set<std::wstring> m_declaredKeys;
};

// Parses the command line of this process.
CmdLineParser ParseCommandLine(const wchar_t* usageText, wchar_t prefix);
