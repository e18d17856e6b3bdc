#pragma once
// How many threads this process has.

#include <cstddef>
#include <filesystem>
#include <iterator>
#include <thread>

inline size_t CountThreads()
{
    // The thread sanitizer starts a helper thread along with the first thread, so start one before counting.
    static const bool hasStartedOne = (std::thread([] {}).join(), true);
    const std::filesystem::directory_iterator tasks("/proc/self/task");
    return hasStartedOne ? size_t(std::distance(begin(tasks), end(tasks))) : 0;
}
