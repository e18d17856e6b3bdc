#include "platform/embeddedlibrary.h"

#include "platform/modules.h"
#include "platform/text.h"

#include <dlfcn.h>
#include <sys/mman.h>
#include <unistd.h>

#include <filesystem>
#include <system_error>

namespace {

using Bytes = std::span<const std::byte>;

// Resources are a read-only mapping of the program's file: dropped pages are read again when they are needed.
void DropFromMemory(Bytes resource)
{
    const size_t offsetInPage = reinterpret_cast<uintptr_t>(resource.data()) % size_t(getpagesize());
    madvise(const_cast<std::byte*>(resource.data()) - offsetInPage, resource.size() + offsetInPage, MADV_DONTNEED);
}

// The system's loader takes only whole files. Returns the path of a file in memory, which nothing else can replace and
// which needs no room on a disk. It stays open, and its path names the process, so that debuggers can read it too.
std::filesystem::path CopyToMemoryFile(const std::string& name, Bytes content)
{
    const int file = memfd_create(name.c_str(), MFD_CLOEXEC);
    for (Bytes rest = content; !rest.empty();) {
        const ssize_t written = file < 0 ? -1 : write(file, rest.data(), rest.size());
        if (written < 0) {
            const std::system_error error(errno, std::generic_category(), "Cannot unpack the library " + name);
            close(file);
            throw error;
        }
        rest = rest.subspan(size_t(written));
    }
    return std::filesystem::canonical("/proc/self/fd") / std::to_string(file);
}

void* Load(std::wstring_view name)
{
    const Bytes resource = FindResourceData(GetProgramModule(), L"LIBRARY", name);
    if (resource.empty())
        throw std::runtime_error("The program lacks the library " + Utf8FromWide(name));
    const std::filesystem::path path = CopyToMemoryFile(Utf8FromWide(name), resource);
    DropFromMemory(resource);
    void* const library = dlopen(path.c_str(), RTLD_NOW | RTLD_GLOBAL);
    if (!library)
        throw std::runtime_error(dlerror());
    return library;
}

} // namespace

EmbeddedLibrary::EmbeddedLibrary(std::wstring_view name) : m_library(Load(name))
{
}

void* EmbeddedLibrary::GetAddress(const char* name) const
{
    void* const address = dlsym(m_library, name);
    if (!address)
        throw std::runtime_error(dlerror());
    return address;
}
