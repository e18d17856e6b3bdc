#pragma once
// A short notation for layout documents in tests: an element is a node, and its attributes are the node's attributes.
//
//     <layout background_rect="0,0,200,100">
//         <button class="shape" rect="10,10,80,30" color="#0C70B8" active="1">
//             <onclick action="item_show_sub_item_and_hide_others">
//                 <params t="string,string" value="[pages|second]"/>
//             </onclick>
//         </button>
//     </layout>
//
// "t" is the node's type text, "n" replaces a name that XML does not allow, and "[a|b]" is a list of texts.

#include "general/datalayer/hvnodeptr.h"

#include <string>
#include <string_view>

// Returns the document in the node format. Throws std::runtime_error for malformed XML.
std::string ExpandShortLayout(std::string_view text);
// The first element as a node, for properties and data.
HVNodePtr ParseShortNode(std::string_view text);

// A layout document in a temporary file, which is removed with this object.
class LayoutFile {
public:
    explicit LayoutFile(std::string_view document); // in the node format
    ~LayoutFile();
    LayoutFile(const LayoutFile&) = delete;
    LayoutFile& operator=(const LayoutFile&) = delete;

    std::wstring Path() const; // as the loader takes it

private:
    std::string m_path;
};
