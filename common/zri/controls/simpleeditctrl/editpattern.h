#pragma once
// An ECMAScript regular expression that is safe to run on any text that a user may paste.
//
// The standard matcher recurses for each character and backtracks without limit. So a whole text is matched by the
// library's other matcher, which does neither, unless the expression has back references. A search that needs too much
// stack or too many steps is given up and logged. The text itself is never logged: it may be a password.

#include <memory>
#include <string>

namespace ZRILibrary {

class EditPattern {
public:
    EditPattern() = default;
    // An empty expression gives no pattern. So does one that does not compile, which is logged.
    explicit EditPattern(const std::wstring& expression);

    explicit operator bool() const { return m_compiled != nullptr; }

    enum class Match { Yes, No, GivenUp };
    Match match(const std::wstring& text) const; // the whole text; without a pattern every text matches

    // Removes matches until none is left. Returns the text unchanged when the search is given up.
    std::wstring remove_from(const std::wstring& text) const;

private:
    struct Compiled;
    std::shared_ptr<const Compiled> m_compiled;
};

} // namespace ZRILibrary
