#include "general/datalayer/storagefactory.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

constexpr HRESULT notFound = HRESULT_FROM_WIN32(ERROR_NOT_FOUND);

HRESULT Create(const wchar_t* name, BOOL reuse, CComponentPtr<IHVStorage>& storage,
               const wchar_t* type = MemoryStorageType, IHVNode* configuration = nullptr)
{
    return DataLayerCreateStorage(type, configuration, name, reuse, &storage);
}

TEST(StorageFactory, NamesAStorageAsLongAsItLives)
{
    CStorageFactory& factory = GetStorageFactory();
    CComponentPtr<IHVStorage> first;
    CComponentPtr<IHVStorage> second;
    ASSERT_EQ(Create(L"Settings", FALSE, first), S_OK);
    EXPECT_EQ(Create(L"Settings", FALSE, second), HVSTORAGE_E_NAME_EXISTS);
    EXPECT_EQ(Create(L"settings", FALSE, second), S_OK);
    HVNodePtr invalid = make_node(nullptr);
    invalid.SetStringAttribute(L"MaintainAtomicity", L"perhaps");
    EXPECT_EQ(Create(L"Settings", TRUE, second, MemoryStorageType, invalid.Get()), S_OK); // reused unchanged
    EXPECT_EQ(second, first);
    EXPECT_EQ(Create(L"Other", TRUE, second, MemoryStorageType, invalid.Get()), HVNODE_E_CONVERSION);
    EXPECT_EQ(factory.GetStorage(L"Other", &second), notFound);

    wchar_t name[9] = L"untouch.";
    uint32_t length = 0;
    EXPECT_EQ(factory.GetStorageName(first.Get(), nullptr, 0, &length), S_OK);
    EXPECT_EQ(length, 9u);
    EXPECT_EQ(factory.GetStorageName(first.Get(), name, 8, &length), HRESULT_FROM_WIN32(ERROR_INSUFFICIENT_BUFFER));
    EXPECT_STREQ(name, L"untouch.");
    EXPECT_EQ(factory.GetStorageName(first.Get(), name, 9, &length), S_OK);
    EXPECT_STREQ(name, L"Settings");
    EXPECT_EQ(factory.GetStorageName(CreateStorageByType(MemoryStorageType).Get(), name, 9, &length), notFound);

    first.Reset();
    second.Reset();
    EXPECT_EQ(factory.GetStorage(L"Settings", &second), notFound);
    EXPECT_EQ(Create(L"Settings", FALSE, first), S_OK);
}

TEST(StorageFactory, RefusesWhatItCannotMake)
{
    CComponentPtr<IHVStorage> storage;
    EXPECT_EQ(Create(nullptr, FALSE, storage, L"Memory_Storage"), E_NOTIMPL);
    EXPECT_EQ(Create(nullptr, FALSE, storage, nullptr), E_POINTER);
    EXPECT_EQ(DataLayerCreateStorage(MemoryStorageType, nullptr, nullptr, FALSE, nullptr), E_POINTER);
    EXPECT_EQ(GetStorageFactory().GetStorage(nullptr, &storage), E_POINTER);
    EXPECT_EQ(GetStorageFactory().GetStorageName(nullptr, nullptr, 0, nullptr), E_POINTER);
    EXPECT_THROW(CreateStorageByType(L"file_storage"), HRX);
}

// All threads create, find and release storages with one name. No thread deadlocks, and every storage found works.
TEST(StorageFactory, FindsWhileStoragesDie)
{
    const HVNodePtr node = make_node(L"A");
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 2000; ++round) {
                CComponentPtr<IHVStorage> made;
                ASSERT_EQ(Create(L"Shared", TRUE, made), S_OK);
                CComponentPtr<IHVStorage> found;
                ASSERT_EQ(GetStorageFactory().GetStorage(L"Shared", &found), S_OK);
                ASSERT_EQ(found, made);
                IHVNode* const raw = node.Get();
                ASSERT_EQ(found->StoreData(nullptr, MergeNode, &raw, 1), S_OK);
                found.Reset();
                made.Reset();
                const HRESULT result = GetStorageFactory().GetStorage(L"Shared", &found);
                ASSERT_TRUE(result == S_OK || result == notFound);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}

} // namespace
