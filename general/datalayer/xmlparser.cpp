#include "general/datalayer/xmlparser.h"

#include "common/errorhandling/errorhandling.h"
#include "general/datalayer/hvnode.h"
#include "platform/text.h"

namespace {

constexpr ptrdiff_t MaximumStack = 512 << 10; // some thousand levels of elements, and a fraction of any thread's stack

// The parser is recursive and has no limits of its own. It does allocate after every few hundred elements, so the
// limits are enforced in the allocator.
struct ParserUse {
    const char* stackStart;
    size_t memory;
};
thread_local ParserUse use;

const char* StackPosition()
{
    return static_cast<const char*>(__builtin_frame_address(0));
}

void* AllocateWithinLimits(size_t size)
{
    use.memory += size;
    if (use.memory > MaximumXmlMemory || use.stackStart - StackPosition() > MaximumStack)
        ThrowHR(HVNODE_E_XML_FORMAT);
    return new char[size]; // the parser frees it with delete[]
}

} // namespace

void ParseXml(char* text, rapidxml::xml_document<char>& document)
{
    use = {StackPosition(), 0};
    document.set_allocator(&AllocateWithinLimits, nullptr);
    try {
        document.parse<rapidxml::parse_no_data_nodes | rapidxml::parse_no_element_values>(text);
    } catch (const rapidxml::parse_error& error) {
        const std::wstring details = L" (" + WideFromUtf8(error.what()) + L")";
        HRX hr = SetErrorInfoFromHResultWithText(HVNODE_E_XML_SYNTAX, details.c_str());
    }
}
