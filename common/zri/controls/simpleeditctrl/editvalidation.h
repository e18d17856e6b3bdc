#pragma once
// The rules that the text of an edit must meet: a number within bounds, a pattern, not empty.

#include "common/zri/controls/simpleeditctrl/editpattern.h"
#include "general/datalayer/hvnodeptr.h"

#include <optional>

namespace ZRILibrary {

// Identifiers in the program's string table.
namespace EditString {
constexpr UINT empty_value = 30001;
constexpr UINT value_between = 30002;
constexpr UINT invalid_value = 30005;
constexpr UINT balloon_title = 30006;
constexpr UINT invalid_ip_address = 30007;
} // namespace EditString

namespace InputFormat {
constexpr uint32_t integer = 1; // wins over `real`
constexpr uint32_t real = 2;
constexpr uint32_t regex = 4;
} // namespace InputFormat

// The edit acts only on `change`. With the other two its owner calls Validate.
namespace ValidateTrigger {
constexpr uint32_t change = 1;
constexpr uint32_t lost_focus = 2;
constexpr uint32_t manual = 4;
} // namespace ValidateTrigger

struct EditRefusal {
    std::wstring message;                   // may be empty
    std::optional<std::wstring> correction; // the violated bound, with auto_correct
};

struct EditRules {
    struct Bound {
        int64_t value = 0;
        bool used = false;
    };

    // Reads the control's properties. Without a node nothing changes.
    void read(const HVNodePtr& properties);
    bool checks_every_change() const { return input_format != 0 && (trigger & ValidateTrigger::change); }
    // Returns nothing for a valid text.
    std::optional<EditRefusal> check(const std::wstring& text) const;

    uint32_t input_format = 0;
    uint32_t trigger = ValidateTrigger::change;
    Bound minimum;
    Bound maximum;
    bool allow_empty = false;
    bool auto_correct = false;
    EditPattern pattern;
    std::wstring error_text; // replaces the message of every refusal
};

// Four decimal numbers from 0 to 255, separated by dots.
bool is_ipv4_address(const std::wstring& text);

} // namespace ZRILibrary
