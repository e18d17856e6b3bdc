#include "tests/datalayer/storagefixture.h"

#include "platform/clock.h"

#include <atomic>
#include <cstdlib>
#include <thread>

namespace {

// In seconds; the environment can request a longer run.
uint64_t RunTime()
{
    const char* seconds = std::getenv("STORAGE_THREADS_SECONDS");
    return seconds ? std::strtoull(seconds, nullptr, 10) : 1;
}

// Every group gives all fields of \State the same number, and the sink keeps \Derived at that number too. Some groups
// are rejected at commit. No reader may ever see two different numbers.
TEST_F(MemoryStorage, ReadersNeverSeeHalfAGroup)
{
    std::atomic<int> commits{0};
    sink->react = [&](const std::wstring& note) {
        if (note == L"2\\State" || note == L"4\\State\\C c") { // its last change
            IHVNode* state = nullptr;
            EXPECT_EQ(storage->RetrieveData(MakeFilterByPathNode(L"\\State").Get(), nullptr, &state, 1, nullptr), S_OK);
            HVNodePtr derived(state, true);
            derived.SetName(NodeNameKind::FullPath, L"\\All\\Derived");
            return Store(derived, ReplaceWholeNode); // sometimes rejected, like every group
        }
        sink->TakeNotes();
        return note == L"commit" && ++commits % 7 == 0 ? E_ABORT : S_OK;
    };
    const auto write = [&](int number) {
        const std::wstring text = std::to_wstring(number);
        const HVNodePtr first = Tree(L"State{a=" + text + L",b=" + text + L"}(C{c=" + text + L"})");
        HVNodePtr second = Tree(L"Mirror{a=" + text + L"}(C" + text + L")");
        second.SetName(NodeNameKind::ParentPath, L"\\All");
        CComponentPtr<IComponentBase> group;
        HRX hr = storage->CreateOperationsGroup(&group);
        hr = Store(first, MergeNode, group.Get());
        hr = Store(second, ReplaceWholeNode, group.Get());
        const HRES result = storage->FinalizeOperationsGroup(group.Get());
        EXPECT_TRUE(result.Succeeded() || result.GetCode() == E_ABORT);
    };
    const auto read = [&] {
        const std::wstring content = Content();
        const std::wstring_view digits = L"0123456789";
        std::wstring number;
        for (size_t start = 0; (start = content.find_first_of(digits, start)) != std::wstring::npos;) {
            const size_t end = std::min(content.find_first_not_of(digits, start), content.size());
            const std::wstring found = content.substr(start, end - start);
            ASSERT_TRUE(number.empty() || found == number) << testing::PrintToString(content);
            number = found;
            start = end;
        }
    };

    std::atomic<int> numbers{0};
    std::atomic<int> reads{0};
    const uint64_t end = GetTickCount64() + RunTime() * 1000;
    std::vector<std::thread> threads;
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&] {
            while (GetTickCount64() < end)
                write(++numbers);
        });
    for (int i = 0; i < 2; ++i)
        threads.emplace_back([&] {
            for (; GetTickCount64() < end && !HasFailure(); ++reads)
                read();
        });
    threads.emplace_back([&] { // copies nodes while they change
        while (GetTickCount64() < end) {
            CComponentPtr<IComponentBase> context;
            IHVNode* nodes[2];
            uint32_t count = 0;
            EXPECT_EQ(storage->RetrieveData(MakeFilterByPathNode(L"\\", true).Get(), &context, nodes, 0, nullptr),
                      S_OK);
            EXPECT_EQ(storage->RetrieveNextData(context.Get(), nodes, 2, &count), S_OK);
            Take(nodes, count);
        }
    });
    threads.emplace_back([&] {
        const auto other = Make<CRecordingSink>();
        while (GetTickCount64() < end) {
            GUID id;
            EXPECT_EQ(storage->Advise(other.Get(), &id), S_OK);
            EXPECT_EQ(storage->Unadvise(&id), S_OK);
            other->TakeNotes(); // after Unadvise no other thread accesses them
            Sleep(1);
        }
    });
    for (std::thread& thread : threads)
        thread.join();
    EXPECT_GT(numbers, 10);
    EXPECT_GT(reads, 10);
    RecordProperty("groups", numbers);
    RecordProperty("reads", reads);
}

} // namespace
