#include "tools/appliancedownloader/downloaderui/downloadmaster/bodypipe.h"

#include <utility>

namespace {

constexpr size_t BufferSize = 0x40000;

} // namespace

BodyPipe::BodyPipe() : Base(std::ios_base::out)
{
    m_buffer.reserve(BufferSize);
}

void BodyPipe::Begin()
{
    std::lock_guard lock(m_mutex);
    m_begun = true;
    if (m_waiting)
        m_changed.notify_one();
}

void BodyPipe::End()
{
    {
        std::lock_guard lock(m_mutex);
        m_ended = true;
    }
    m_changed.notify_one();
}

bool BodyPipe::Wait(std::chrono::milliseconds timeout)
{
    std::unique_lock lock(m_mutex);
    m_changed.wait_for(lock, timeout, [this] { return m_ended || (m_begun && m_waiting); });
    return m_ended;
}

void BodyPipe::Read(const std::function<void(Bytes)>& take)
{
    std::unique_lock lock(m_mutex);
    const Bytes collected = m_buffer;
    const std::optional<WaitingBlock> waiting = m_waiting;
    lock.unlock();

    take(collected);
    if (waiting)
        take(waiting->bytes);

    lock.lock();
    m_buffer.erase(m_buffer.begin(), m_buffer.begin() + std::ssize(collected));
    lock.unlock();
    if (waiting)
        ReleaseWaitingBlock();
}

void BodyPipe::Abandon()
{
    {
        std::lock_guard lock(m_mutex);
        m_abandoned = true;
    }
    ReleaseWaitingBlock();
}

void BodyPipe::ReleaseWaitingBlock()
{
    std::unique_lock lock(m_mutex);
    const std::optional<WaitingBlock> waiting = std::exchange(m_waiting, std::nullopt);
    lock.unlock();
    if (waiting)
        waiting->taken.set(waiting->bytes.size());
}

pplx::task<size_t> BodyPipe::_putn(const uint8_t* data, size_t size)
{
    std::unique_lock lock(m_mutex);
    if (m_abandoned)
        return pplx::task_from_result(size);
    if (size <= BufferSize - m_buffer.size()) {
        m_buffer.insert(m_buffer.end(), data, data + size);
        return pplx::task_from_result(size);
    }
    const pplx::task<size_t> taken(m_waiting.emplace(WaitingBlock{{data, size}, {}}).taken);
    lock.unlock();
    m_changed.notify_one();
    return taken;
}

pplx::task<BodyPipe::int_type> BodyPipe::_putc(uint8_t byte)
{
    const auto kept = std::make_shared<const uint8_t>(byte);
    return _putn(kept.get(), 1).then([kept](size_t) { return int_type(*kept); });
}

pplx::task<void> BodyPipe::close(std::ios_base::openmode)
{
    return _close_write();
}

pplx::task<void> BodyPipe::close(std::ios_base::openmode, std::exception_ptr failure)
{
    if (!m_currentException)
        m_currentException = failure;
    return _close_write();
}
