#pragma once
// The faults that a sample site can inject into a response.

#include <cstdint>
#include <string>

struct Fault {
    enum class Kind {
        None,
        Status,   // responds with the status `value` and `text`, or a short text of its own
        Redirect, // to the location `text`, with the status `value`
        Garbage,  // sends something that is not HTTP
        Endless,  // sends headers until the client gives up
        Short,    // closes the connection after `value` bytes of the body
        Reset,    // the same, with a reset
        Stall,    // falls silent after `value` bytes of the body, until the client gives up
        Wrong,    // changes the byte at the offset `value`
        Slow,     // sends `value` bytes a second
        Chunked,  // no length in advance; closes the connection after `value` bytes when that is not 0
        OneChunk, // no length in advance, and the whole body in one chunk
    };

    Kind kind = Kind::None;
    uint64_t value = 0;
    int times = 0; // how many requests get the fault; 0: all
    std::string text = {};
};

// By the name of the kind in lower case. Throws std::invalid_argument.
Fault::Kind FaultKindFromName(const std::string& name);
