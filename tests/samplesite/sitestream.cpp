#include "tests/samplesite/sitestream.h"

#include <sys/sendfile.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <vector>

SiteStream::SiteStream(int socket, SSL_CTX* encryption) : m_socket(socket)
{
    if (!encryption)
        return;
    m_ssl = SSL_new(encryption);
    SSL_set_fd(m_ssl, m_socket);
}

SiteStream::~SiteStream()
{
    SSL_free(m_ssl);
}

bool SiteStream::Accept()
{
    return !m_ssl || SSL_accept(m_ssl) == 1;
}

int SiteStream::Read(char* buffer, int size)
{
    return m_ssl ? SSL_read(m_ssl, buffer, size) : int(recv(m_socket, buffer, size_t(size), 0));
}

bool SiteStream::ReadLineBlock(std::string& lines)
{
    constexpr std::string_view end = "\r\n\r\n";
    constexpr size_t limit = 64 * 1024;
    size_t length;
    while ((length = m_received.find(end)) == m_received.npos) {
        char buffer[4096];
        const int read = Read(buffer, sizeof(buffer));
        if (read <= 0 || m_received.size() > limit)
            return false;
        m_received.append(buffer, size_t(read));
        if (!std::isupper(static_cast<unsigned char>(m_received[0]))) { // such as the start of an encrypted connection
            Write("HTTP/1.1 400 Bad Request\r\n\r\n");
            return false;
        }
    }
    lines = m_received.substr(0, length);
    m_received.erase(0, length + end.size());
    return true;
}

bool SiteStream::Write(std::string_view text)
{
    while (!text.empty()) {
        const ssize_t sent = m_ssl ? SSL_write(m_ssl, text.data(), int(std::min<size_t>(text.size(), 1 << 20)))
                                   : send(m_socket, text.data(), text.size(), MSG_NOSIGNAL);
        if (sent <= 0)
            return false;
        text.remove_prefix(size_t(sent));
    }
    return true;
}

bool SiteStream::SendFile(int file, uint64_t offset, uint64_t size)
{
    off_t position = off_t(offset);
    const off_t end = off_t(offset + size);
    std::vector<char> block(m_ssl ? 1 << 18 : 0);
    while (position < end) {
        const size_t rest = size_t(end - position);
        if (!m_ssl) {
            if (sendfile(m_socket, file, &position, rest) <= 0)
                return false;
            continue;
        }
        const ssize_t read = pread(file, block.data(), std::min(rest, block.size()), position);
        if (read <= 0 || !Write({block.data(), size_t(read)}))
            return false;
        position += read;
    }
    return true;
}
