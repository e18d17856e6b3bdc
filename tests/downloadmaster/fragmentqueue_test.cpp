#include "tools/appliancedownloader/downloaderui/downloadmaster/fragmentqueue.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace {

TEST(FragmentQueue, GivesOutWhatItHoldsAfterItWasClosed)
{
    CBlockingQueue<int> queue;
    queue.Push(1);
    queue.Close();
    queue.Push(2);
    int item = 0;
    EXPECT_TRUE(queue.Pop(item));
    EXPECT_EQ(item, 1);
    EXPECT_TRUE(queue.Pop(item));
    EXPECT_EQ(item, 2);
    EXPECT_FALSE(queue.Pop(item));
    EXPECT_EQ(item, 2);
}

TEST(FragmentQueue, HandsEachItemToOneWorkerAndEndsThemAll)
{
    constexpr int count = 20'000;
    CBlockingQueue<int> queue;
    std::atomic<int64_t> sum = 0;
    std::atomic<int> popped = 0;
    std::vector<std::thread> workers;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([&] {
            for (int item = 0; queue.Pop(item); ++popped)
                sum += item;
        });
    for (int i = 1; i <= count; ++i)
        queue.Push(i);
    while (popped < count)
        std::this_thread::yield();
    queue.Close();
    for (std::thread& worker : workers)
        worker.join();
    EXPECT_EQ(sum, int64_t(count) * (count + 1) / 2);
}

} // namespace
