#include "common/zri/markup/copy_options.h"

#include "common/zri/markup/attributes.h"

namespace ZRILibrary {

bool read_copy_options(std::wstring_view text, uint32_t& value)
{
    static constexpr FlagName names[] = {
        {L"image", CopyOption::image},      {L"text", CopyOption::text},
        {L"class", CopyOption::item_class}, {L"pos", CopyOption::pos},
        {L"size", CopyOption::size},        {L"color", CopyOption::color},
        {L"empty", CopyOption::empty},      {L"transparency", CopyOption::transparency},
        {L"angle", CopyOption::angle},      {L"frame", CopyOption::frame},
        {L"flags", CopyOption::flags},      {L"full", CopyOption::full},
    };
    return ParseFlagSet(text, names, &value);
}

} // namespace ZRILibrary
