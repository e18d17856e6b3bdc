#include "general/componentslib/configurationnodes.h"

#include "general/componentslib/appexecution.h"
#include "general/datalayer/storagefactory.h"
#include "tests/componentslib/configurationtext.h"

#include <gtest/gtest.h>

namespace {

TEST(ConfigurationNodes, ChildrenAreOrderedByPriorityThenPlace)
{
    const HVNodePtr node = ParseNode("<n n='Items'><n n='five'><a n='Priority' v='5'/></n><n n='none'/>"
                                     "<n n='minus'><a n='Priority' v='-1'/></n>"
                                     "<n n='second five'><a n='Priority' v='5'/></n></n>");
    std::wstring names;
    for (const HVNodePtr& child : ChildNodesByPriority(node, L"Priority", 0))
        names += child.GetName() + L"; ";
    EXPECT_EQ(names, L"minus; none; five; second five; ");
}

TEST(ConfigurationNodes, PathsAndTexts)
{
    EXPECT_EQ(JoinNodePaths(L"Configuration", L"\\AppExecution"), L"\\Configuration\\AppExecution");
    EXPECT_EQ(JoinNodePaths(L"\\Configuration", L"AppExecution"), L"\\Configuration\\AppExecution");
    EXPECT_EQ(MakeErrorSourceKey(L"\\Disk\\A"), L"_Disk_A");
    EXPECT_EQ(AppExecutionStateText(AppRunning), L"Running(5)");
    EXPECT_EQ(AppExecutionStateText(9), L"<unk>(9)");
    EXPECT_EQ(AppExecutionStateText(-1), L"<unk>(-1)");
}

TEST(ConfigurationNodes, AreRetrievedByPathWithAllBelow)
{
    const CComponentPtr<IHVStorage> storage = CreateStorageByType(MemoryStorageType);
    const HVNodePtr stored = ParseNode("<n n='A'><n n='B'><n n='C'><a n='x' v='1'/></n></n></n>");
    IHVNode* const raw = stored.Get();
    HRX hr = storage->StoreData(nullptr, MergeNode, &raw, 1);
    const HVNodePtr found = RetrieveNodeByPathFromStorage(storage.Get(), L"\\A\\B", true);
    EXPECT_EQ(found.GetChild(L"C", true).GetStringAttribute(L"x"), L"1");
    EXPECT_FALSE(RetrieveNodeByPathFromStorage(storage.Get(), L"\\A\\X", false));
    EXPECT_THROW(RetrieveNodeByPathFromStorage(storage.Get(), L"\\A\\X", true), HRX);
}

} // namespace
