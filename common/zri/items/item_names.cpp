#include "common/zri/items/item_names.h"

#include "common/zri/markup/attributes.h"
#include "common/zri/zritem.h"

namespace ZRILibrary {

namespace {

constexpr FlagName ClassNames[] = {
    {L"set", ItemClass::set},      {L"picture", ItemClass::picture}, {L"text", ItemClass::text},
    {L"shape", ItemClass::shape},  {L"frame", ItemClass::frame},     {L"window_slot", ItemClass::window_slot},
    {L"!set", ItemClass::not_set}, {L"user1", ItemClass::user1},     {L"user2", ItemClass::user2},
    {L"user3", ItemClass::user3},  {L"user4", ItemClass::user4},
};

constexpr FlagName TextOptionNames[] = {
    {L"DT_TOP", DT_TOP},
    {L"DT_LEFT", DT_LEFT},
    {L"DT_CENTER", DT_CENTER},
    {L"DT_RIGHT", DT_RIGHT},
    {L"DT_VCENTER", DT_VCENTER},
    {L"DT_BOTTOM", DT_BOTTOM},
    {L"DT_WORDBREAK", DT_WORDBREAK},
    {L"DT_SINGLELINE", DT_SINGLELINE},
    {L"DT_EXPANDTABS", DT_EXPANDTABS},
    {L"DT_TABSTOP", DT_TABSTOP},
    {L"DT_NOCLIP", DT_NOCLIP},
    {L"DT_EXTERNALLEADING", DT_EXTERNALLEADING},
    {L"DT_CALCRECT", DT_CALCRECT},
    {L"DT_NOPREFIX", DT_NOPREFIX},
    {L"DT_INTERNAL", DT_INTERNAL},
    {L"DT_EDITCONTROL", DT_EDITCONTROL},
    {L"DT_PATH_ELLIPSIS", DT_PATH_ELLIPSIS},
    {L"DT_END_ELLIPSIS", DT_END_ELLIPSIS},
    {L"DT_MODIFYSTRING", DT_MODIFYSTRING},
    {L"DT_RTLREADING", DT_RTLREADING},
    {L"DT_WORD_ELLIPSIS", DT_WORD_ELLIPSIS},
    {L"DT_NOFULLWIDTHCHARBREAK", DT_NOFULLWIDTHCHARBREAK},
    {L"DT_HIDEPREFIX", DT_HIDEPREFIX},
    {L"DT_PREFIXONLY", DT_PREFIXONLY},
    {L"DT_ALIGN_TEXT", DT_ALIGN_TEXT},
};

constexpr FlagName DragNames[] = {{L"move", DragDrop::move}, {L"copy", DragDrop::copy}};
constexpr FlagName DropNames[] = {
    {L"insert", DragDrop::insert}, {L"replace", DragDrop::replace}, {L"add", DragDrop::add}};

} // namespace

bool read_class_names(std::wstring_view text, uint32_t& value)
{
    return ParseFlagSet(text, ClassNames, &value);
}

bool read_text_options(std::wstring_view text, uint32_t& value)
{
    return ParseFlagSet(text, TextOptionNames, &value);
}

bool read_drag_kinds(std::wstring_view text, uint32_t& value)
{
    return ParseFlagSet(text, DragNames, &value);
}

bool read_drop_kinds(std::wstring_view text, uint32_t& value)
{
    return ParseFlagSet(text, DropNames, &value);
}

std::wstring class_names(uint16_t itemClass)
{
    return flags_to_text(itemClass, ClassNames);
}

} // namespace ZRILibrary
