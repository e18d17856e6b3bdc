// Named mutexes: a name exists while some process holds a lock on the file of that name. The kernel releases the lock
// when the process exits or crashes.

#include "platform/namedmutex.h"
#include "platform/text.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <memory>

namespace {

class NamedMutex : public HandleObject {
public:
    explicit NamedMutex(int file) : m_file(file) {}
    ~NamedMutex() override { close(m_file); }

    // Uses open file description locks, not process locks: two handles in one process count separately, and closing
    // another descriptor of the file releases nothing.
    bool Lock(short type, int command = F_OFD_SETLK) const
    {
        struct flock lock {}; // the whole file
        lock.l_type = type;
        lock.l_whence = SEEK_SET;
        int result;
        do {
            result = fcntl(m_file, command, &lock);
        } while (result != 0 && errno == EINTR);
        return result == 0;
    }

private:
    const int m_file;
};

std::string FileNameOf(std::wstring_view mutexName)
{
    std::string name;
    for (const char c : Utf8FromWide(mutexName)) {
        const bool plain = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-';
        name += plain ? std::string(1, c) : "_" + std::to_string(static_cast<unsigned char>(c)) + "_";
    }
    return name + ".lock";
}

std::unique_ptr<NamedMutex> OpenLockFile(const wchar_t* name)
{
    if (!name || !*name) {
        FailWith(ERROR_INVALID_NAME);
        return nullptr;
    }
    const std::string path = GetRuntimeFolder() + "/" + FileNameOf(name);
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) {
        FailWithErrno();
        return nullptr;
    }
    return std::make_unique<NamedMutex>(file);
}

} // namespace

HANDLE CreateMutexW(const wchar_t* name)
{
    std::unique_ptr<NamedMutex> mutex = OpenLockFile(name);
    if (!mutex)
        return nullptr;
    // Only the first holder gets the exclusive lock. It then downgrades to a shared lock, so that later holders can
    // join.
    const bool first = mutex->Lock(F_WRLCK);
    if (!mutex->Lock(F_RDLCK, F_OFD_SETLKW)) {
        FailWithErrno();
        return nullptr;
    }
    SetLastError(first ? ERROR_SUCCESS : ERROR_ALREADY_EXISTS);
    return mutex.release();
}
