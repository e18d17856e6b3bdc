// The simple edit with its checks and completion, and the edits for passwords and addresses.

#include "tests/gallery/gallery.h"

namespace {

std::string Row(const std::string& name, const std::string& label, const std::string& type,
                const std::string& properties, const std::string& attributes = "", int height = 32)
{
    return "<" + name + R"( layout.type="row" size="-1,)" + std::to_string(height) + R"(">
                <label template="\text" size="200,32" value=")" +
           label + R"("/>
                <box class="frame" color="#7B94A8" size="-1,-1">
                    <edit size="-1,-1" margins="7,7,2,2" focus_margin="10,10,5,5" active="1" control.type=")" +
           type + "\" " + attributes + "><control.props " + properties + "/></edit></box></" + name + ">";
}

const GalleryPage page{
    L"Edit",
    Row("plain", "Placeholder", "edit", R"(placeholder_text="Type or Browse folder")") +
        Row("number", "1 to 100, corrected", "edit",
            R"(value="42" input_format="INTEGER" min_value="1" max_value="100" auto_correct="1"
               select_all_on_tab_focus="1")") +
        Row("digits", "Keeps only digits", "edit", R"(remove_regexp="\D")") +
        Row("fruit", "Completes fruit", "edit", R"(auto_complete="1" values="[Apple|Apricot|Banana|Cherry]")") +
        Row("password", "Password", "edit.password", R"(value="secret")") +
        Row("address", "IPv4 address (paste one)", "edit.ip_address", R"(value="192.168.0.1")") +
        Row("fixed", "Read-only", "edit", R"(value="Select and copy" edit_style_flags="ES_READONLY")") +
        Row("off", "Disabled", "edit", R"(value="Not available")", R"(disable="1")") +
        Row("notes", "Several lines", "edit",
            R"(edit_style_flags="ES_MULTILINE,ES_AUTOVSCROLL" scrollbars="1"
               value="One&#10;Two&#10;Three&#10;Four&#10;Five&#10;Six&#10;Seven&#10;Eight&#10;Nine")",
            "", 90)};

} // namespace
