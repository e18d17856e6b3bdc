#pragma once
// Lets chosen file calls of this program fail, as on a full, broken or protected disk.
//
//     FailingCalls faults("/home/me/target", 7, FailingCalls::Once);
//     ... // the eighth call that opens, writes, renames or removes something in the folder fails
//     if (faults.GetCount() <= 7) ... // there were no more calls
//
// The program's own definitions of these system functions take the place of the C library's, for all its threads.

#include <cstddef>
#include <cstdint>
#include <filesystem>

class FailingCalls {
public:
    enum Extent {
        Once,
        FromThenOn,
        Reserving, // every reservation of disk space and no other call, as with a quota
    };

    // One object at a time.
    FailingCalls(const std::filesystem::path& folder, size_t firstToFail, Extent extent);
    ~FailingCalls();
    FailingCalls(const FailingCalls&) = delete;
    FailingCalls& operator=(const FailingCalls&) = delete;

    size_t GetCount() const;  // of all such calls so far
    bool HasLostData() const; // a file could not be flushed to the disk
};

// Lets a folder seem to lie on a small disk of its own, which is full when the sizes of its files add up to `size`.
// Writing to a file directly in the folder is slow, so that fragments arrive faster than the image takes them. One
// object at a time.
class SmallDisk {
public:
    SmallDisk(const std::filesystem::path& folder, uint64_t size);
    ~SmallDisk();
    SmallDisk(const SmallDisk&) = delete;
    SmallDisk& operator=(const SmallDisk&) = delete;
};
