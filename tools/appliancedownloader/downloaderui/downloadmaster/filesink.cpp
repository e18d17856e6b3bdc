#include "tools/appliancedownloader/downloaderui/downloadmaster/filesink.h"

#include "common/errorhandling/results.h"
#include "platform/network.h"

namespace {

constexpr uint64_t MaximumDroppedSize = 1 << 20;

} // namespace

FileSink::FileSink() : Base(std::ios_base::out)
{
}

void FileSink::Accept(HANDLE file, uint64_t maximumSize)
{
    m_file.emplace(file);
    m_room = maximumSize;
    m_decided = true;
    m_decision.set();
}

void FileSink::Refuse()
{
    m_room = MaximumDroppedSize;
    m_decided = true;
    m_decision.set();
}

size_t FileSink::Write(const uint8_t* data, size_t size)
{
    if (size > m_room)
        ThrowHR(HRESULT_FROM_WIN32(ERROR_WINHTTP_INVALID_SERVER_RESPONSE));
    m_room -= size;
    if (m_file) {
        DWORD written = 0;
        HRX hr = WriteFile(m_file->Get(), data, DWORD(size), &written);
        m_written += size;
    }
    return size;
}

pplx::task<size_t> FileSink::_putn(const uint8_t* data, size_t size)
{
    if (!m_decided) {
        const auto self = std::static_pointer_cast<FileSink>(shared_from_this());
        return pplx::create_task(m_decision).then([self, data, size] { return self->Write(data, size); });
    }
    // A failure must be returned inside the task: an exception thrown from here would end the process.
    try {
        return pplx::task_from_result(Write(data, size));
    } catch (...) {
        return pplx::task_from_exception<size_t>(std::current_exception());
    }
}

pplx::task<FileSink::int_type> FileSink::_putc(uint8_t byte)
{
    const auto kept = std::make_shared<const uint8_t>(byte);
    return _putn(kept.get(), 1).then([kept](size_t) { return int_type(*kept); });
}

pplx::task<void> FileSink::close(std::ios_base::openmode)
{
    return _close_write();
}

pplx::task<void> FileSink::close(std::ios_base::openmode, std::exception_ptr failure)
{
    if (!m_currentException)
        m_currentException = failure;
    return _close_write();
}
