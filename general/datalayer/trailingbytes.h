#pragma once
// For small objects that keep a text behind themselves, in the same block of memory:
//
//     auto* record = new (TrailingBytes{size}) Record(...);   // the text starts at `record + 1`
//     delete record;

#include <cstddef>
#include <new>

struct TrailingBytes {
    size_t count;
};

class HasTrailingBytes {
public:
    static void* operator new(size_t size, TrailingBytes trailing) { return ::operator new(size + trailing.count); }
    static void operator delete(void* block) { ::operator delete(block); }
    static void operator delete(void* block, TrailingBytes) { ::operator delete(block); }
};
