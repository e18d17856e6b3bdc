#include "common/datalayer/storagedataloader.h"

#include "general/componentslib/configurationnodes.h"
#include "general/datalayer/storagefactory.h"
#include "platform/files.h"
#include "tests/componentslib/configurationtext.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace {

namespace fs = std::filesystem;

class StorageDataLoader : public testing::Test {
protected:
    StorageDataLoader() { fs::create_directories(m_folder / "sub"); }
    ~StorageDataLoader() override { fs::remove_all(m_folder); }

    void Write(const char* file, const std::string& nodes) const
    {
        std::ofstream(m_folder / file) << "<nr>" << nodes << "</nr>";
    }

    static std::string Include(const std::string& file, const std::string& attributes = "")
    {
        return "<n n='Include' t='ExternalSource'><a n='File' v='" + file + "'/>" + attributes + "</n>";
    }

    // Returns the load's error code, or S_OK.
    HRESULT Load(const std::wstring& file, uint32_t flags = 0)
    {
        try {
            CStorageDataLoader(m_storage.Get(), flags).LoadFromFile(file);
            return S_OK;
        } catch (const HRX& error) {
            return error.GetCode();
        }
    }
    HRESULT LoadMain(uint32_t flags = 0) { return Load(PathFromLocal((m_folder / "main.hvconf").string()), flags); }

    HVNodePtr Find(const wchar_t* path) { return RetrieveNodeByPathFromStorage(m_storage.Get(), path, false); }

    const fs::path m_folder = fs::temp_directory_path() / "storagedataloader";
    const CComponentPtr<IHVStorage> m_storage = CreateStorageByType(MemoryStorageType);
};

TEST_F(StorageDataLoader, ProgramHasItsConfigurationAmongTheResources)
{
    ASSERT_EQ(Load(L"zri.hvinc", SkipFiles), S_OK);
    const HVNodePtr registry = Find(L"\\ComponentsRegistry"); // of the included document, and an empty one
    ASSERT_TRUE(registry);
    EXPECT_TRUE(registry.GetChild(L"Modules"));
    EXPECT_TRUE(registry.GetChild(L"Instances"));
    EXPECT_TRUE(Find(L"\\Configuration"));
    EXPECT_FALSE(Find(L"\\Include"));
    EXPECT_EQ(Load(L"zri.hvinc", SkipResources), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
}

TEST_F(StorageDataLoader, IncludesComeInTheirPlaceAndLieBesideTheirDocument)
{
    Write("main.hvconf", "<n n='A'><a n='x' v='before'/><a n='before' v=''/></n>"
                         "<n n='Include' t='ExternalSource'><a n='Files' t='257'><v v='first.hvinc'/>"
                         "<v v='sub/second.hvinc'/></a></n><n n='A'><a n='z' v='after'/></n>");
    Write("first.hvinc", "<n n='A'><a n='x' v='first'/><a n='y' v='first'/><a n='z' v='first'/></n>");
    Write("sub/second.hvinc", "<n n='A'><a n='y' v='second'/></n>" + Include("third.hvinc") + Include("third.hvinc"));
    Write("sub/third.hvinc", "<n n='Third'/>"); // including a file twice is not a cycle
    ASSERT_EQ(LoadMain(), S_OK);
    const HVNodePtr node = Find(L"\\A");
    EXPECT_EQ(node.GetStringAttribute(L"x"), L"first");
    EXPECT_EQ(node.GetStringAttribute(L"y"), L"second");
    EXPECT_EQ(node.GetStringAttribute(L"z"), L"after");
    EXPECT_TRUE(node.HasAttribute(L"before"));
    EXPECT_TRUE(Find(L"\\Third"));
}

TEST_F(StorageDataLoader, FailedLoadChangesNothing)
{
    const std::string missing = (m_folder / "missing.hvinc").string();
    Write("loop.hvinc", Include("../storagedataloader/main.hvconf"));
    Write("good.hvinc", "<n n='Good'/>");
    Write("broken.hvinc", "<n n='Broken'>");
    const struct {
        std::string include;
        HRESULT expected;
        uint32_t flags = 0;
    } cases[] = {
        {Include("nowhere.hvinc"), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND)},
        {Include(missing), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND)},
        {Include("loop.hvinc"), HRESULT_FROM_WIN32(ERROR_INVALID_DATA)},
        {Include("broken.hvinc"), HVNODE_E_XML_SYNTAX},
        {Include("good.hvinc", "<a n='SerializationType' t='3' v='2'/>"), E_POINTER},
        {"<n n='Include' t='ExternalSource'/>", HRESULT_FROM_WIN32(ERROR_NOT_FOUND)},
        {Include("good.hvinc"), HRESULT_FROM_WIN32(ERROR_INVALID_DATA), DisallowExternalSources},
    };
    for (const auto& [include, expected, flags] : cases) {
        Write("main.hvconf", "<n n='Before'/>" + Include("good.hvinc") + include);
        EXPECT_EQ(LoadMain(flags), expected) << include;
        EXPECT_FALSE(Find(L"\\Before"));
        EXPECT_FALSE(Find(L"\\Good"));
    }
    EXPECT_EQ(LoadMain(SkipFiles), HRESULT_FROM_WIN32(ERROR_FILE_NOT_FOUND));
}

TEST_F(StorageDataLoader, ChildrenOfANodeAreStoredAsCopies)
{
    const HVNodePtr wrapper = ParseNode("<n n='AppConfig'><n n='A'><n n='B'/></n><n n='C'/></n>");
    CStorageDataLoader(m_storage.Get(), 0).LoadNodeChildren(wrapper, L"\\");
    EXPECT_TRUE(Find(L"\\A\\B"));
    EXPECT_TRUE(Find(L"\\C"));
    EXPECT_FALSE(Find(L"\\AppConfig"));
    EXPECT_EQ(wrapper.GetChildCount(), 2u);
    EXPECT_THROW(CStorageDataLoader(nullptr, 0), HRX);
}

} // namespace
