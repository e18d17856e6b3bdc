#pragma once
// How a dialog or a message box ended.

#include <cstdint>

namespace ZRILibrary {

enum class DialogResult : uint16_t {
    None = 0, // the user chose nothing, as when the dialog was not shown
    Accepted = 1,
    Rejected = 2,
    Cancelled = 4,
    Shown = 8, // a control has shown its box and did not wait for the user
};

} // namespace ZRILibrary
