#include "tests/samplesite/fault.h"

#include <map>
#include <stdexcept>

Fault::Kind FaultKindFromName(const std::string& name)
{
    static const std::map<std::string, Fault::Kind> kinds = {
        {"status", Fault::Kind::Status},   {"redirect", Fault::Kind::Redirect}, {"garbage", Fault::Kind::Garbage},
        {"short", Fault::Kind::Short},     {"reset", Fault::Kind::Reset},       {"stall", Fault::Kind::Stall},
        {"wrong", Fault::Kind::Wrong},     {"slow", Fault::Kind::Slow},         {"chunked", Fault::Kind::Chunked},
        {"endless", Fault::Kind::Endless}, {"onechunk", Fault::Kind::OneChunk},
    };
    const auto kind = kinds.find(name);
    if (kind == kinds.end())
        throw std::invalid_argument("unknown fault: " + name);
    return kind->second;
}
