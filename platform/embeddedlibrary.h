#pragma once
// A shared library that is compiled into the program's file (embed_library in cmake/Rooms.cmake). The system libraries
// that it needs are loaded with it, so a run that does not use it neither waits for them nor requires them.
//
//     const EmbeddedLibrary library(L"greeter");
//     library.GetFunction<int(const char*)>("Greet")("world");

#include <string_view>

// The library stays loaded until the process ends. It may call everything in the program, and libraries that are loaded
// later may call everything in it.
class EmbeddedLibrary {
public:
    // Throws std::runtime_error with the reason, such as the name of a missing system library.
    explicit EmbeddedLibrary(std::wstring_view name);

    // Throws std::runtime_error when the library exports no such function.
    template <typename Function>
    Function& GetFunction(const char* name) const
    {
        return *reinterpret_cast<Function*>(GetAddress(name));
    }

private:
    void* GetAddress(const char* name) const;

    void* m_library;
};
