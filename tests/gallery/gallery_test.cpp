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
        const std::wstring entry = L"gallery_menu/entry" + std::to_wstring(index++);
        EXPECT_LE(Place(entry).bottom, Place(L"gallery_menu").bottom);
        EXPECT_GE(Place(entry).bottom - Place(entry).top, 20) << "too low for its text";
        Click(entry);
        ASSERT_EQ(Item(L"gallery_title")->props.text, title);
        const RECT area = Place(L"gallery_page");
        EXPECT_LT(See().Count(RGB(255, 255, 255), area), size_t((area.right - area.left) * (area.bottom - area.top)));
        EXPECT_EQ(LoggedErrors(), std::vector<std::wstring>());
    }
}

} // namespace
