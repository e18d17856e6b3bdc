#include "tests/datalayer/storagefixture.h"

namespace {

TEST_F(MemoryStorage, MergesByMode)
{
    const struct {
        int32_t mode;
        const wchar_t* stored;
        const wchar_t* result;
        const wchar_t* notes;
    } cases[] = {
        {MergeNode, L"A{x=2,z=3}(C{c=1},D)", L"A:T{x=2,y=1,z=3}(B(E),C{c=1},D)", L"4\\A x z, 4\\A\\C c, 2\\A\\D, 8\\A"},
        {MergeNode, L"A:U", L"A:U{x=1,y=1}(B(E),C)", L"4\\A"},
        {MergeNode, L"A:T{x=1}(B(E))", L"A:T{x=1,y=1}(B(E),C)", L""},
        {MergeFlaggedAttributes, L"A{x=2,z=3}", L"A:T{x=1,y=1,z=3}(B(E),C)", L"4\\A z"},
        {ReplaceAttributesOnly, L"A{x=1}(B{b=1})", L"A{x=1}(B{b=1}(E),C)", L"4\\A y, 4\\A\\B b"},
        {ReplaceWholeNode, L"A:T{x=1,y=1}", L"A:T{x=1,y=1}", L"1\\A\\B, 1\\A\\C, 16\\A"},
        {ReplaceWholeNode, L"A:T{x=1,y=1}(C,B)", L"A:T{x=1,y=1}(B,C)", L"1\\A\\B\\E, 16\\A\\B"},
        {99, L"A{x=1}(C)", L"A:T{x=1}(B(E),C)", L"4\\A y"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(testing::Message() << test.mode << ' ' << testing::PrintToString(test.stored));
        ASSERT_EQ(Delete(L"\\", true), S_OK);
        ASSERT_EQ(Store(Tree(L"A:T{x=1,y=1}(B(E),C)")), S_OK);
        sink->TakeNotes();

        const HVNodePtr node = Tree(test.stored);
        if (node.HasAttribute(L"x"))
            HRX hr = node.Get()->SetAttributeFlag(L"x", FALSE);
        EXPECT_EQ(Store(node, test.mode), S_OK);
        EXPECT_EQ(Content(), test.result);
        const std::wstring changes = test.notes;
        EXPECT_EQ(sink->TakeNotes(), L"start, " + changes + (changes.empty() ? L"" : L", ") + L"commit, finished");
    }
}

TEST_F(MemoryStorage, CreatesMissingParentsByDefault)
{
    HVNodePtr node = Tree(L"C(D)");
    node.SetName(NodeNameKind::ParentPath, L"\\A\\B");
    HVNodePtr options = make_node(nullptr);
    options.SetBoolAttribute(L"BuildParentNodesIfMissing", false);
    ASSERT_EQ(storage->Configure(options.Get()), S_OK);
    EXPECT_EQ(Store(node), HVSTORAGE_E_NO_PARENT);
    EXPECT_EQ(Store(nullptr), HVSTORAGE_E_NO_PARENT);
    EXPECT_EQ(Content(), L"");
    sink->TakeNotes();

    ASSERT_EQ(storage->Configure(make_node(nullptr).Get()), S_OK);
    EXPECT_EQ(Store(node), S_OK);
    EXPECT_EQ(Content(), L"A(B(C(D)))");
    EXPECT_EQ(sink->TakeNotes(), L"start, 2\\A, 2\\A\\B, 8\\A, 2\\A\\B\\C, 8\\A\\B, commit, finished");
}

// The group adds, merges, replaces, builds parents and removes. Whichever notification a sink rejects, everything is
// rolled back, and the same group works afterwards.
TEST_F(MemoryStorage, GroupHappensWholeOrNotAtAll)
{
    ASSERT_EQ(Store(Tree(L"A:T{x=1}(B,C(D))")), S_OK);
    ASSERT_EQ(Store(Tree(L"Z")), S_OK);
    const std::wstring before = Content();

    CComponentPtr<IComponentBase> group;
    ASSERT_EQ(storage->CreateOperationsGroup(&group), S_OK);
    HVNodePtr merged = Tree(L"A:U{x=2}(E(F),G)");
    ASSERT_EQ(Store(merged, MergeNode, group.Get()), S_OK);
    merged.SetLongAttribute(L"x", 3); // too late
    merged.RemoveAllChildren();
    HVNodePtr deep = Tree(L"N");
    deep.SetName(NodeNameKind::ParentPath, L"\\M\\O");
    ASSERT_EQ(Store(deep, MergeNode, group.Get()), S_OK);
    ASSERT_EQ(Delete(L"\\A\\C", false, group.Get()), S_OK);
    ASSERT_EQ(Delete(L"\\Z", false, group.Get()), S_OK);
    ASSERT_EQ(Store(Tree(L"A:V{y=1}(B,E,G)"), ReplaceWholeNode, group.Get()), S_OK);
    EXPECT_EQ(Content(), before);

    for (int refused = 1;; ++refused) {
        int notes = 0;
        sink->react = [&](const std::wstring& note) { return note != L"start" && ++notes == refused ? E_ABORT : S_OK; };
        sink->TakeNotes();
        const HRESULT result = storage->FinalizeOperationsGroup(group.Get());
        const bool finished = sink->TakeNotes().ends_with(L", commit, finished");
        if (finished) {
            EXPECT_EQ(result, S_OK);
            EXPECT_GT(refused, 14);
            break;
        }
        ASSERT_EQ(result, E_ABORT);
        ASSERT_EQ(Content(), before) << refused;
    }
    EXPECT_EQ(Content(), L"A:V{y=1}(B,E,G) M(O(N))");

    // Run it again: a failure rolls back only the second run.
    sink->react = [](const std::wstring& note) { return note == L"commit" ? E_ABORT : S_OK; };
    EXPECT_EQ(storage->FinalizeOperationsGroup(group.Get()), E_ABORT);
    EXPECT_EQ(Content(), L"A:V{y=1}(B,E,G) M(O(N))");
}

TEST_F(MemoryStorage, UndoesOnlyUpdatesWithoutAtomicity)
{
    HVNodePtr options = make_node(nullptr);
    options.SetBoolAttribute(L"MaintainAtomicity", false);
    ASSERT_EQ(storage->Configure(options.Get()), S_OK);
    ASSERT_EQ(Store(Tree(L"A:T{x=1}(B)")), S_OK);
    sink->react = [](const std::wstring& note) { return note == L"commit" ? E_ABORT : S_OK; };
    EXPECT_EQ(Store(Tree(L"A:U{x=2}(C)"), ReplaceWholeNode), E_ABORT);
    EXPECT_EQ(Content(), L"A:T{x=1}(C)");
}

// The sink reverts and replaces the group's changes while the group is running. The sink's changes are committed or
// rolled back with the group.
TEST_F(MemoryStorage, SinkStoresAgain)
{
    ASSERT_EQ(Store(Tree(L"Old{x=1}(C)")), S_OK);
    bool refuse = true;
    int depth = 0;
    sink->react = [&](const std::wstring& note) {
        depth += note == L"start" ? 1 : note == L"finished" || note == L"failed" ? -1 : 0;
        if (depth == 1 && note == L"2\\New") {
            EXPECT_EQ(Content(), L"New Old{x=1}(C)");
            EXPECT_EQ(Delete(L"\\New"), S_OK);
            EXPECT_EQ(Delete(L"\\Old"), S_OK);
            EXPECT_EQ(Store(Tree(L"Old{x=2}")), S_OK);
        }
        return depth == 1 && note == L"commit" && refuse ? E_ABORT : S_OK;
    };
    const HVNodePtr first = Tree(L"New");
    const HVNodePtr second = Tree(L"Old(D)");
    IHVNode* const nodes[] = {first.Get(), second.Get()};
    EXPECT_EQ(storage->StoreData(nullptr, MergeNode, nodes, 2), E_ABORT);
    EXPECT_EQ(Content(), L"Old{x=1}(C)");
    refuse = false;
    EXPECT_EQ(storage->StoreData(nullptr, MergeNode, nodes, 2), S_OK);
    EXPECT_EQ(Content(), L"Old{x=2}(D)");
}

TEST_F(MemoryStorage, SelectsByPath)
{
    ASSERT_EQ(Store(Tree(L"B(D(E),C)")), S_OK);
    ASSERT_EQ(Store(Tree(L"A")), S_OK);
    const auto code = [](HRESULT result) { return std::to_wstring(uint32_t(result)); };
    const struct {
        const wchar_t* path;
        bool isParent;
        int32_t depth;
        std::wstring result;
    } cases[] = {
        {L"\\", true, AllNodeLevels, L"A B(D(E),C)"},
        {L"\\", true, 0, L"A B"},
        {L"\\B", false, 1, L"B(D,C)"},
        {L"\\B\\", false, -1, L"B(D(E),C)"},
        {L"\\B", true, AllNodeLevels, L"D(E) C"},
        {L"\\B\\D\\E", true, AllNodeLevels, L""},
        {L"\\B\\X\\E", false, AllNodeLevels, L""},
        {L"\\", false, AllNodeLevels, code(HVSTORAGE_E_INVALID_PATH)},
        {L"B\\D", false, AllNodeLevels, code(HVSTORAGE_E_INVALID_PATH)},
        {L"B", false, AllNodeLevels, code(E_NOTIMPL)},
        {L"", true, AllNodeLevels, code(E_NOTIMPL)},
    };
    for (const auto& test : cases)
        EXPECT_EQ(Retrieve(MakeFilterByPathNode(test.path, test.isParent, test.depth)), test.result)
            << testing::PrintToString(test.path);
    EXPECT_EQ(Retrieve(make_node(nullptr, L"FilterByName")), code(HVSTORAGE_E_INVALID_FILTER));
    EXPECT_EQ(Retrieve(make_node(nullptr, L"FilterByPath")), code(HVNODE_E_NOT_FOUND));
}

TEST_F(MemoryStorage, RetrievesInBatches)
{
    ASSERT_EQ(Store(Tree(L"A(B,C,D)")), S_OK);
    const HVNodePtr children = MakeFilterByPathNode(L"\\A", true);
    CComponentPtr<IComponentBase> context;
    IHVNode* nodes[3];
    uint32_t count = 9;
    ASSERT_EQ(storage->RetrieveData(children.Get(), &context, nodes, 0, &count), S_OK);
    EXPECT_EQ(count, 0u);
    ASSERT_EQ(storage->RetrieveNextData(context.Get(), nodes, 2, &count), S_OK);
    EXPECT_EQ(Take(nodes, count), L"B C");

    ASSERT_EQ(Store(Tree(L"A(D{x=1},E)")), S_OK);
    ASSERT_EQ(Delete(L"\\A"), S_OK);
    ASSERT_EQ(storage->RetrieveNextData(context.Get(), nodes, 3, &count), S_OK);
    EXPECT_EQ(Take(nodes, count), L"D{x=1}");
}

TEST_F(MemoryStorage, RefusesWhatItCannotUse)
{
    CComponentPtr<IComponentBase> group;
    CComponentPtr<IComponentBase> context;
    IHVNode* nodes[1];
    const HVNodePtr all = MakeFilterByPathNode(L"\\", true);
    ASSERT_EQ(storage->CreateOperationsGroup(&group), S_OK);
    ASSERT_EQ(storage->RetrieveData(all.Get(), &context, nodes, 1, nullptr), S_OK);
    EXPECT_EQ(storage->FinalizeOperationsGroup(context.Get()), E_NOINTERFACE);
    EXPECT_EQ(storage->RetrieveNextData(group.Get(), nodes, 1, nullptr), E_NOINTERFACE);
    EXPECT_EQ(Make<CMemoryStorage>()->FinalizeOperationsGroup(group.Get()), E_INVALIDARG);
    EXPECT_EQ(Store(nullptr, MergeNode, group.Get()), E_POINTER);

    EXPECT_EQ(storage->CreateOperationsGroup(nullptr), E_INVALIDARG);
    EXPECT_EQ(storage->FinalizeOperationsGroup(nullptr), E_POINTER);
    EXPECT_EQ(storage->StoreData(nullptr, MergeNode, nullptr, 0), E_POINTER);
    EXPECT_EQ(storage->DeleteData(nullptr, nullptr), E_POINTER);
    EXPECT_EQ(storage->RetrieveData(nullptr, nullptr, nodes, 1, nullptr), E_POINTER);
    EXPECT_EQ(storage->RetrieveData(all.Get(), nullptr, nullptr, 1, nullptr), E_POINTER);
    EXPECT_EQ(storage->RetrieveNextData(nullptr, nodes, 1, nullptr), E_POINTER);
    EXPECT_EQ(storage->Configure(nullptr), E_POINTER);
}

TEST_F(MemoryStorage, CountsGroupsThatRan)
{
    const auto usn = [&] {
        HVNodePtr info;
        HRX hr = storage->GetVersionInfo(info.ReleaseForOut());
        return info.GetULongLongAttribute(L"StorageUsn");
    };
    HVNodePtr info = make_node(nullptr, L"StorageVersionInfo");
    info.SetGuidAttribute(L"StorageBackupId", cookie);
    EXPECT_EQ(storage->SetVersionInfo(info.Get()), HVNODE_E_NOT_FOUND);
    info.SetULongLongAttribute(L"StorageUsn", 41);
    ASSERT_EQ(storage->SetVersionInfo(info.Get()), S_OK);
    EXPECT_EQ(storage->SetVersionInfo(make_node(nullptr).Get()), E_INVALIDARG);

    EXPECT_EQ(Delete(L"\\Nothing"), S_OK);
    EXPECT_EQ(usn(), 42u);
    sink->react = [](const std::wstring& note) { return note == L"commit" ? E_ABORT : S_OK; };
    EXPECT_EQ(Store(Tree(L"A")), E_ABORT); // rejected, but it ran
    EXPECT_EQ(usn(), 43u);
    EXPECT_EQ(Store(nullptr), HVSTORAGE_E_NO_PARENT);
    EXPECT_EQ(usn(), 43u);
}

TEST_F(MemoryStorage, SinksComeAndGo)
{
    GUID second{};
    ASSERT_EQ(storage->Advise(sink.Get(), &second), S_OK);
    HRESULT fromInside = S_OK;
    sink->react = [&](const std::wstring&) {
        GUID ignored;
        fromInside = storage->Advise(sink.Get(), &ignored);
        return storage->Unadvise(&second);
    };
    EXPECT_EQ(Store(Tree(L"A")), HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    EXPECT_EQ(fromInside, HRESULT_FROM_WIN32(ERROR_INVALID_STATE));
    // A failure stops the notification, but every sink receives the group's outcome.
    EXPECT_EQ(sink->TakeNotes(), L"start, 2\\A, failed, failed");

    sink->react = nullptr;
    EXPECT_EQ(storage->Unadvise(&cookie), S_OK);
    EXPECT_EQ(storage->Unadvise(&cookie), E_INVALIDARG);
    EXPECT_EQ(Delete(L"\\A"), S_OK);
    EXPECT_EQ(sink->TakeNotes(), L"start, commit, finished");
    EXPECT_EQ(storage->Unadvise(&second), S_OK);
    EXPECT_EQ(Store(Tree(L"A")), S_OK);
    EXPECT_EQ(sink->TakeNotes(), L"");
    EXPECT_EQ(sink->AddRef(), 2u);
    sink->Release();

    EXPECT_EQ(storage->Advise(nullptr, &second), E_POINTER);
    EXPECT_EQ(storage->Advise(sink.Get(), nullptr), E_POINTER);
    EXPECT_EQ(storage->Unadvise(nullptr), E_POINTER);
}

} // namespace
