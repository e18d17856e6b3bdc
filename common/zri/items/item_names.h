#pragma once
// The names under which layouts write the flags of an item: class="text,frame", drag="move".
//
// The readers are FlagParsers (markup/attributes.h). Names are case-sensitive.

#include <cstdint>
#include <string>
#include <string_view>

namespace ZRILibrary {

bool read_class_names(std::wstring_view text, uint32_t& value);  // ItemClass
bool read_text_options(std::wstring_view text, uint32_t& value); // "DT_CENTER" ...
bool read_drag_kinds(std::wstring_view text, uint32_t& value);   // DragDrop::move and copy
bool read_drop_kinds(std::wstring_view text, uint32_t& value);   // DragDrop::insert, replace and add

std::wstring class_names(uint16_t itemClass); // "picture,text"; empty for ItemClass::set

} // namespace ZRILibrary
