// The rich edit with plain text, RTF, a template and links; and the six kinds of message box.

#include "tests/gallery/gallery.h"

namespace {

constexpr char Items[] = R"(
<notes_caption template="\caption" value="Editable, with a scroll bar when the text outgrows it"/>
<notes class="frame" color="#7B94A8" size="-1,90" layout.margins="1,1,1,1">
    <plain size="-1,-1" active="1" layout.margins="6,4,6,4" font_name="Segoe UI" font_size="11">
        <control t="rich_edit" value="Type here. Undo, the clipboard and the context menu work as in any text box."/>
    </plain>
</notes>
<formatted_caption template="\caption" value="RTF with links"/>
<formatted size="-1,120" active="1" font_name="Segoe UI" font_size="11">
    <control t="rich_edit" edit_style_flags="ES_MULTILINE,ES_READONLY" autourldetect="AURL_ENABLEURL"
        value="{\rtf1{\colortbl;\red12\green112\blue184;\red198\green47\blue53;}\sa90{\cf1\fs30 Release notes}\par
Text may be {\b bold}, {\i italic}, {\ul underlined} or {\cf2 coloured}.\par
Addresses become links: https://www.velnora.example/notes\par
\li360\bullet  An indented paragraph.\par \bullet  Another one, out of sight.\par \bullet  And the last.}"/>
</formatted>
<templated_caption template="\caption" value="Plain text in a template, with tab stops"/>
<templated size="-1,60" active="1" layout.margins="10,8,10,8" font_name="Segoe UI" font_size="11">
    <control t="rich_edit" edit_style_flags="ES_MULTILINE,ES_READONLY" back_color="#DEF1FF" default_tab_stop="1800"
        rtf_template="{\rtf1\i %s}"/>
</templated>)";

void FillTemplate(ZRILibrary::ZriRootWindowBaseImpl& window)
{
    window.set_item_text_at(L"templated", L"Folder:\tC:\\{downloads}\r\nPackage:\tappliance-12.ova");
}

const GalleryPage richEditPage{L"Rich edit", Items, {}, FillTemplate};

std::string BoxButton(int kind, const std::string& label, const std::string& message)
{
    return "<kind" + std::to_string(kind) + R"( template="\button" size="260,32" value=")" + label +
           R"("><onclick action="show_message_box"><params t="string,int" value="[)" + message + "|" +
           std::to_string(kind) + R"(]"/></onclick></kind)" + std::to_string(kind) + ">";
}

std::string LongMessage()
{
    std::string message;
    for (int count = 0; count < 12; ++count)
        message += "A long message scrolls, and Ctrl+C copies all of it. ";
    return message;
}

const GalleryPage messageBoxPage{
    L"Message boxes", BoxButton(1, "Information", "A newer package is available.") +
                          BoxButton(2, "Warning", "The folder is almost full.") + BoxButton(3, "Error", LongMessage()) +
                          BoxButton(4, "Done", "The package has been downloaded.") +
                          BoxButton(5, "OK or Cancel", "The existing file will be replaced.") +
                          BoxButton(6, "Yes or No", "Are you sure you want to stop?")};

} // namespace
