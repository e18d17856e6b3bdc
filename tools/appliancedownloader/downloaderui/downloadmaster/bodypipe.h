#pragma once
// Carries the body of a response from the HTTP library's thread to the thread that waits for it. The library's only
// thread serves every transfer, so it must not spend its time on files.
//
// Blocks are collected in a buffer of a fixed size. When one does not fit, the library reads no more from that
// connection until the reader has taken it, so blocks do not pile up in memory.

#include <cpprest/astreambuf.h>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

// The library has no public base for a buffer that can make it wait, so this one derives from an internal one.
class BodyPipe : public concurrency::streams::details::streambuf_state_manager<uint8_t> {
public:
    using Bytes = std::span<const uint8_t>;

    BodyPipe();

    // For the library's thread. The first blocks can arrive before the headers are reported; the reader is not woken
    // for them until Begin.
    void Begin();
    void End(); // also after a failure

    // For the reader. Wait returns when the buffer is full, at the end, or after the time-out; true means the end.
    bool Wait(std::chrono::milliseconds timeout);
    void Read(const std::function<void(Bytes)>& take); // everything that has arrived
    // Drops all further blocks. A reader that leaves before the end must call it, or the library waits for ever.
    void Abandon();

    bool can_seek() const override { return false; }
    bool has_size() const override { return false; }
    size_t buffer_size(std::ios_base::openmode) const override { return 0; }
    void set_buffer_size(size_t, std::ios_base::openmode) override {}
    size_t in_avail() const override { return 0; }
    pos_type getpos(std::ios_base::openmode) const override { return traits::eof(); }
    pos_type seekpos(pos_type, std::ios_base::openmode) override { return traits::eof(); }
    pos_type seekoff(off_type, std::ios_base::seekdir, std::ios_base::openmode) override { return traits::eof(); }
    bool acquire(uint8_t*&, size_t&) override { return false; }
    void release(uint8_t*, size_t) override {}

    // These close at once. The inherited forms wait for a task, which never runs while the library's only thread waits.
    pplx::task<void> close(std::ios_base::openmode mode) override;
    pplx::task<void> close(std::ios_base::openmode mode, std::exception_ptr failure) override;

private:
    using Base = concurrency::streams::details::streambuf_state_manager<uint8_t>;

    pplx::task<size_t> _putn(const uint8_t* data, size_t size) override;
    pplx::task<int_type> _putc(uint8_t byte) override;
    pplx::task<bool> _sync() override { return pplx::task_from_result(true); }
    uint8_t* _alloc(size_t) override { return nullptr; }
    void _commit(size_t) override {}

    // The library only writes.
    pplx::task<int_type> _bumpc() override { return pplx::task_from_result<int_type>(traits::eof()); }
    int_type _sbumpc() override { return traits::eof(); }
    pplx::task<int_type> _getc() override { return _bumpc(); }
    int_type _sgetc() override { return traits::eof(); }
    pplx::task<int_type> _nextc() override { return _bumpc(); }
    pplx::task<int_type> _ungetc() override { return _bumpc(); }
    pplx::task<size_t> _getn(uint8_t*, size_t) override { return pplx::task_from_result<size_t>(0); }
    size_t _scopy(uint8_t*, size_t) override { return 0; }

    // A block that did not fit. It stays in the library's memory, because a chunk can have any size.
    struct WaitingBlock {
        Bytes bytes;
        pplx::task_completion_event<size_t> taken;
    };

    void ReleaseWaitingBlock();

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<uint8_t> m_buffer; // never moves: the reader uses its first bytes without the lock
    std::optional<WaitingBlock> m_waiting;
    bool m_begun = false;
    bool m_ended = false;
    bool m_abandoned = false;
};
