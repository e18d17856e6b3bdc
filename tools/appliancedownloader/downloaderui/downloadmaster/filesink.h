#pragma once
// Receives the body of a response and writes it into a file, block by block as it comes from the network. The HTTP
// library reads the next block only when the last one is written, so blocks do not pile up in memory.
//
// The library starts to deliver before the status has been checked. The first block waits for Accept or Refuse, so
// the owner must call one of them. All writing happens on the library's thread.

#include "common/helpers/paths.h"

#include <cpprest/astreambuf.h>

#include <atomic>
#include <optional>

// The library has no public base for a buffer that reports failures properly, so this one derives from an internal one.
class FileSink : public concurrency::streams::details::streambuf_state_manager<uint8_t> {
public:
    FileSink();

    void Accept(HANDLE file, uint64_t maximumSize); // takes ownership of the file; a longer body fails
    void Refuse();                                  // drops the body; more than 1 MiB fails

    uint64_t GetWritten() const { return m_written; }

    bool can_seek() const override { return false; }
    bool has_size() const override { return false; }
    size_t buffer_size(std::ios_base::openmode) const override { return 0; }
    void set_buffer_size(size_t, std::ios_base::openmode) override {}
    size_t in_avail() const override { return 0; }
    pos_type getpos(std::ios_base::openmode) const override { return pos_type(off_type(GetWritten())); }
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

    // A sink cannot be read.
    pplx::task<int_type> _bumpc() override { return pplx::task_from_result<int_type>(traits::eof()); }
    int_type _sbumpc() override { return traits::eof(); }
    pplx::task<int_type> _getc() override { return _bumpc(); }
    int_type _sgetc() override { return traits::eof(); }
    pplx::task<int_type> _nextc() override { return _bumpc(); }
    pplx::task<int_type> _ungetc() override { return _bumpc(); }
    pplx::task<size_t> _getn(uint8_t*, size_t) override { return pplx::task_from_result<size_t>(0); }
    size_t _scopy(uint8_t*, size_t) override { return 0; }

    size_t Write(const uint8_t* data, size_t size);

    pplx::task_completion_event<void> m_decision;
    std::atomic<bool> m_decided = false;
    std::optional<FileHandle> m_file; // none: the body is dropped
    uint64_t m_room = 0;              // bytes that may still come
    std::atomic<uint64_t> m_written = 0;
};
