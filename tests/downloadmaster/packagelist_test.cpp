#include "tools/appliancedownloader/downloaderui/downloadmaster/packagelist.h"

#include "tests/downloadmaster/enginefixture.h"

namespace {

TEST_F(EngineTest, TheBaseURLMayLackItsFinalSlash)
{
    const std::string address = m_site.GetAddress();
    SetBaseURL(address.substr(0, address.size() - 1));
    PackageListPreload preload;
    ASSERT_TRUE(preload.Load(false)) << Utf8FromWide(preload.GetErrorMessage());
    m_params.ListURL = preload.GetLists().at(0).at(0).GetLocation();
    EXPECT_EQ(Download(), DownloadOutcome::Completed);
}

} // namespace
