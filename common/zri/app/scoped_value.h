#pragma once
// Gives a variable another value until the end of a scope, also when an exception ends it.

#include <utility>

namespace ZRILibrary {

template <class T>
class ScopedValue {
public:
    ScopedValue(T& variable, T value) : m_variable(variable), m_saved(std::exchange(variable, std::move(value))) {}
    ~ScopedValue() { m_variable = std::move(m_saved); }
    ScopedValue(const ScopedValue&) = delete;
    ScopedValue& operator=(const ScopedValue&) = delete;

private:
    T& m_variable;
    T m_saved;
};

} // namespace ZRILibrary
