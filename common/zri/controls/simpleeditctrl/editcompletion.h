#pragma once
// The values that an edit completes a typed text to. Letter case is ignored in sorting and in matching.

#include <set>
#include <string>

namespace ZRILibrary {

class EditCompletions {
public:
    void add(const std::wstring& value); // a value that is present already stays once
    void clear() { m_values.clear(); }

    // The first value that starts with the text, blanks around the text aside. Empty when there is none.
    std::wstring complete(const std::wstring& text) const;

private:
    std::set<std::pair<std::wstring, std::wstring>> m_values; // in lower case, and as given
};

} // namespace ZRILibrary
