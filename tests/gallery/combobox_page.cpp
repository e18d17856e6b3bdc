// The combo box in its four modes, with long and wide lists, and disabled.

#include "tests/gallery/gallery.h"

namespace {

const std::string Fruit = R"(values="[Apple|Apricot|Banana|Cherry]" )";
const std::string Months =
    R"(values="[January|February|March|April|May|June|July|August|September|October|November|December]" )";

std::string Row(const std::string& name, const std::string& label, const std::string& properties,
                const std::string& attributes = "")
{
    return "<" + name + R"( layout.type="row" size="-1,32"><label template="\text" size="220,32" value=")" + label +
           R"("/><box size="280,32" control.type="combobox" )" + attributes + "><control.props " + properties +
           "/></box></" + name + ">";
}

const GalleryPage page{
    L"Combo box",
    Row("plain", "Read-only", Fruit + R"(readonly="1" placeholder_text="Choose a fruit")") +
        Row("editable", "Editable, completes", Fruit + R"(auto_complete="1" placeholder_text="Type a fruit")") +
        Row("checkable", "Checkable", Fruit + R"(readonly="1" checkable="1" value="Apple, Cherry")") +
        Row("both", "Checkable and editable", Months + R"(checkable="1" value="May")") +
        Row("wide", "A wide list that scrolls", Months + R"(readonly="1" value="March" dropdown_width="400")") +
        Row("off", "Disabled", Fruit + R"(readonly="1" value="Banana")", R"(disable="1")") +
        Row("editable_off", "Disabled, editable", Fruit + R"(value="Banana")", R"(disable="1")")};

} // namespace
