#include "tests/gallery/gallery.h"

#include "common/errorhandling/errorhandling.h"
#include "common/zri/signals/zri_messages.h"
#include "platform/text.h"

#include <stdexcept>

namespace {

constexpr char Templates[] = R"(
<text class="text" font_name="Segoe UI" font_size="11" color="#1B2733" size="-1,22"
      text_options="DT_SINGLELINE,DT_VCENTER,DT_END_ELLIPSIS"/>
<caption template="\text" font_name="Segoe UI" font_size="11" font_bold="500" color="#095A96"/>
<button template="\text" class="frame,text" size="150,32" color="#0C70B8" active="1" key="141" focus_margin="3"
        text_options="DT_SINGLELINE,DT_VCENTER,DT_CENTER" onhover.color="#1B2733"/>
<gallery_entry size="-1,-1" max_height="28" active="1">
    <back class="shape" size="-1,-1" color="#EEF3F7" onhover.color="#DEF1FF"/>
    <label template="\text" size="-1,-1" margins="16,0,0,0" color="#0C70B8"/>
</gallery_entry>
<gallery_current_entry class="shape" color="#0C70B8" size="-1,-1" max_height="28" active="1">
    <label template="\text" size="-1,-1" margins="16,0,0,0" color="#FFFFFF"/>
</gallery_current_entry>)";

std::map<std::wstring, const GalleryPage*>& Pages()
{
    static std::map<std::wstring, const GalleryPage*> pages;
    return pages;
}

// The click is posted, because the next page replaces the entry that raises it.
std::string MenuEntry(size_t index, const std::string& title, bool current)
{
    return "<entry n='entry" + std::to_string(index) + "' template='" +
           (current ? "\\gallery_current_entry" : "\\gallery_entry") + "' onload.label.value='" + title +
           "'><onclick action='ShowPage' options.post='1'><params t='string' value='" + title + "'/></onclick></entry>";
}

// The entries share the menu's height, so all of them stay in sight when pages are added.
std::string Document(const std::wstring& title, const GalleryPage& page)
{
    std::string menu;
    size_t index = 0;
    for (const auto& entry : Pages())
        menu += MenuEntry(index++, Utf8FromWide(entry.first), entry.first == title);
    return R"(<layout background_rect="0,0,900,600" layout.type="row" layout.spacing="0">
              <gallery_menu class="shape" color="#EEF3F7" size="200,-1" layout.type="column" layout.spacing="0"
                            layout.margins="0,8,0,8">)" +
           menu + R"(</gallery_menu>
              <gallery_content size="-1,-1" layout.type="column" layout.spacing="12" layout.margins="20,12,20,20">
                  <gallery_title template="\text" size="-1,32" font_name="Segoe UI" font_size="18" font_bold="300"
                                 value=")" +
           Utf8FromWide(title) + R"("/>
                  <gallery_page size="-1,-1" layout.type="column" layout.spacing="8">)" +
           page.items + "</gallery_page></gallery_content></layout>" + Templates + page.nodes;
}

const ClassSlots<GalleryWindow> slots{L"GalleryWindow", make_slot<&GalleryWindow::ShowPage>(L"ShowPage")};

} // namespace

GalleryPage::GalleryPage(const wchar_t* title, std::string pageItems, std::string furtherNodes, Prepare preparePage)
    : items(std::move(pageItems))
    , nodes(std::move(furtherNodes))
    , prepare(preparePage)
{
    Pages().emplace(title, this);
}

const std::map<std::wstring, const GalleryPage*>& GalleryPage::All()
{
    return Pages();
}

// Only a window that declares itself an owner shows a picture of a dragged item.
BOOL GalleryWindow::ProcessWindowMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam, LRESULT& result,
                                         DWORD map)
{
    MessageMap handlers(*this, message, result);
    handlers.On(WM_ZRI_QUERY_OWNER, [] { return 1; });
    return handlers.Handled() ||
           ZriRootWindowBaseImpl::ProcessWindowMessage(window, message, wParam, lParam, result, map);
}

void GalleryWindow::ShowPage(const std::wstring& title)
{
    const GalleryPage& page = *Pages().at(title);
    m_file.emplace(ExpandShortLayout(Document(title, page)));
    if (!create_window())
        ThrowLastError(); // there may be no display
    if (!load_layout(m_file->Path()))
        throw std::runtime_error("the page could not be initialised");
    if (page.prepare)
        page.prepare(*this);
    update_layout(true);
    invalidate();
}
