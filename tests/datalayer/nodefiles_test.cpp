#include "common/datalayer/nodefiles.h"

#include "common/errorhandling/errortext.h"
#include "general/datalayer/errornodes.h"
#include "platform/files.h"
#include "platform/text.h"

#include <gtest/gtest.h>

namespace {

TEST(NodeFiles, SaveAndLoad)
{
    const std::wstring path = GetTempFolder() + L"nodes.xml";
    std::vector<HVNodePtr> nodes;
    for (int i = 0; i < 10; ++i) { // a whole batch, so that the reader has to ask again
        nodes.push_back(make_node(FormatText(L"%d", i), L"Fragment"));
        nodes.back().SetStringAttribute(L"Text", std::wstring(5000, L'x'));
    }
    SaveNodesToFile(path, nodes);
    const std::vector<HVNodePtr> loaded = LoadNodesFromFile(path);
    ASSERT_EQ(loaded.size(), nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i)
        EXPECT_TRUE(NodesEqual(nodes[i], loaded[i], 0));

    SaveNodesToFile(path, {});
    EXPECT_TRUE(LoadNodesFromFile(path).empty());
    EXPECT_THROW(LoadNodesFromFile(path + L".missing"), HRX);
    EXPECT_THROW(SaveNodesToFile(path + L"/impossible", nodes), HRX);
}

TEST(NodeFiles, AFailingReaderReportsItsErrorText)
{
    try {
        ReaderCallbackBridge(XmlSerialization, 0, [](const void*&, uint32_t&, bool&) {
            HRX hr = SetErrorInfoFromHResultWithText(E_ACCESSDENIED, L" (the reader's own words)");
        });
        ADD_FAILURE();
    } catch (const HRX& error) {
        EXPECT_EQ(error.GetCode(), E_ACCESSDENIED);
        EXPECT_TRUE(FormatErrorText(error).find(L"the reader's own words") != std::wstring::npos);
    }
}

} // namespace
