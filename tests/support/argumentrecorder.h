#pragma once
// A script that replaces a program under test and records its arguments.

#include <chrono>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <thread>

inline void MakeArgumentRecorder(const std::string& program, int exitCode = 0)
{
    const std::string record = program + ".arguments";
    std::ofstream(program) << "#!/bin/sh\nprintf '[%s]' \"$@\" > '" << record << ".new'\nmv '" << record << ".new' '"
                           << record << "'\nexit " << exitCode << "\n";
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
}

// Returns "[first][second]" once the program has run; empty if it does not run within a few seconds.
inline std::string TakeRecordedArguments(const std::string& program)
{
    const std::string record = program + ".arguments";
    for (int i = 0; i < 500 && !std::filesystem::exists(record); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    std::ifstream file(record);
    const std::string arguments{std::istreambuf_iterator<char>(file), {}};
    std::filesystem::remove(record);
    return arguments;
}
