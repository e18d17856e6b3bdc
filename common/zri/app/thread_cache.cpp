#include "common/zri/app/thread_cache.h"

#include <algorithm>
#include <vector>

namespace ZRILibrary {

namespace {

thread_local std::vector<void (*)()> enrolledCaches;

} // namespace

void enrol_thread_cache(void (*clear)())
{
    if (std::ranges::find(enrolledCaches, clear) == enrolledCaches.end())
        enrolledCaches.push_back(clear);
}

void clear_thread_caches()
{
    // A copy, because destroying a value may open a cache that has not enrolled yet.
    for (const auto clear : std::vector(enrolledCaches))
        clear();
}

} // namespace ZRILibrary
