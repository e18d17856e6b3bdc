#pragma once
// The fuzzer's compiler does not know std::source_location yet. This one says nothing, in the same memory layout as the
// library's own.

namespace std {

class source_location {
public:
    static constexpr source_location current() noexcept { return {}; }
    constexpr const char* file_name() const noexcept { return ""; }
    constexpr const char* function_name() const noexcept { return ""; }
    constexpr unsigned line() const noexcept { return 0; }
    constexpr unsigned column() const noexcept { return 0; }

private:
    const void* m_place = nullptr;
};

} // namespace std
