#include "common/zri/controls/simpleeditctrl/editpattern.h"

#include "common/errorhandling/log.h"
#include "platform/text.h"

#include <regex>

namespace ZRILibrary {

namespace {

constexpr size_t longest_expression = 2000; // the compiler recurses for each character too

// What one operation may spend. It lives on the stack, in the frame that calls the matcher.
class Budget {
public:
    explicit Budget(size_t textLength) : m_steps(base_steps + steps_per_character * textLength) {}

    void spend_step()
    {
        if (m_steps-- == 0)
            throw std::regex_error(std::regex_constants::error_complexity);
        if (stack_position() + stack_bytes < m_stackStart)
            throw std::regex_error(std::regex_constants::error_stack);
    }

private:
    static constexpr size_t base_steps = 1'000'000;
    static constexpr size_t steps_per_character = 16;
    static constexpr uintptr_t stack_bytes = uintptr_t(2) << 20; // a quarter of a thread's stack

    // The stack grows towards lower addresses.
    static uintptr_t stack_position() { return reinterpret_cast<uintptr_t>(__builtin_frame_address(0)); }

    size_t m_steps;
    const uintptr_t m_stackStart = stack_position();
};

// The matcher compares its position with the end of the text at every step. That is where the budget is charged.
class MeteredIterator {
public:
    using iterator_category = std::bidirectional_iterator_tag;
    using value_type = wchar_t;
    using difference_type = ptrdiff_t;
    using pointer = const wchar_t*;
    using reference = const wchar_t&;

    MeteredIterator() = default;
    MeteredIterator(pointer position, Budget& budget) : m_position(position), m_budget(&budget) {}

    reference operator*() const { return *m_position; }
    MeteredIterator& operator++() { return *this = {m_position + 1, *m_budget}; }
    MeteredIterator& operator--() { return *this = {m_position - 1, *m_budget}; }
    MeteredIterator operator++(int) { return {m_position++, *m_budget}; }
    MeteredIterator operator--(int) { return {m_position--, *m_budget}; }

    bool operator==(const MeteredIterator& other) const
    {
        if (m_budget)
            m_budget->spend_step();
        return m_position == other.m_position;
    }

private:
    pointer m_position = nullptr;
    Budget* m_budget = nullptr;
};

std::pair<MeteredIterator, MeteredIterator> metered(const std::wstring& text, Budget& budget)
{
    return {{text.data(), budget}, {text.data() + text.size(), budget}};
}

void log_failed_match()
{
    LOG(ERR, L"ZRI: edit: regex match failed");
}

} // namespace

struct EditPattern::Compiled {
    explicit Compiled(const std::wstring& expression) : search(expression), whole(search)
    {
        try {
            whole.assign(expression, std::regex_constants::ECMAScript | std::regex_constants::__polynomial);
        } catch (const std::regex_error&) { // it has back references
        }
    }

    std::wregex search;
    std::wregex whole; // in linear time; it would find wrong ends for a part of a text
};

EditPattern::EditPattern(const std::wstring& expression)
{
    if (expression.empty())
        return;
    try {
        if (expression.size() > longest_expression)
            throw std::regex_error(std::regex_constants::error_space);
        m_compiled = std::make_shared<Compiled>(expression);
    } catch (const std::regex_error& error) {
        LOG(ERR, L"edit regex error: " << WideFromUtf8(error.what()));
    }
}

EditPattern::Match EditPattern::match(const std::wstring& text) const
{
    if (!m_compiled)
        return Match::Yes;
    try {
        Budget budget(text.size());
        const auto [begin, end] = metered(text, budget);
        return std::regex_match(begin, end, m_compiled->whole) ? Match::Yes : Match::No;
    } catch (const std::regex_error&) {
        log_failed_match();
        return Match::GivenUp;
    }
}

std::wstring EditPattern::remove_from(const std::wstring& text) const
{
    if (!m_compiled)
        return text;
    try {
        Budget budget(text.size());
        for (std::wstring rest = text;;) {
            std::wstring shorter;
            const auto [begin, end] = metered(rest, budget);
            std::regex_replace(std::back_inserter(shorter), begin, end, m_compiled->search, L"");
            if (shorter.size() == rest.size())
                return rest;
            rest = std::move(shorter);
        }
    } catch (const std::regex_error&) {
        log_failed_match();
        return text;
    }
}

} // namespace ZRILibrary
