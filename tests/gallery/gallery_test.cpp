#include "tests/gallery/gallery.h"

#include "platform/text.h"
#include "tests/zri/support/layoutfixture.h"

namespace {

class Gallery : public LayoutFixture {};

TEST_F(Gallery, OpensEveryPageFromItsMenu)
{
    const auto window = std::make_shared<GalleryWindow>();
    window->ShowPage(GalleryPage::All().rbegin()->first);
    Show(window);
    int index = 0;
    for (const auto& [title, page] : GalleryPage::All()) {
        SCOPED_TRACE(Utf8FromWide(title));
        Click(L"gallery_menu/entry" + std::to_wstring(index++));
        ASSERT_EQ(Item(L"gallery_title")->props.text, title);
        const RECT area = Place(L"gallery_page");
        EXPECT_LT(See().Count(RGB(255, 255, 255), area), size_t((area.right - area.left) * (area.bottom - area.top)));
        EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
    }
}

} // namespace
