#pragma once
// The bytes of one connection, encrypted or not. A failed call means that the client has disconnected.

#include <openssl/ssl.h>

#include <cstdint>
#include <string>
#include <string_view>

class SiteStream {
public:
    SiteStream(int socket, SSL_CTX* encryption); // null: plain
    ~SiteStream();                               // the socket stays open
    SiteStream(const SiteStream&) = delete;
    SiteStream& operator=(const SiteStream&) = delete;

    bool Accept();                          // the handshake, when there is one
    bool ReadLineBlock(std::string& lines); // up to an empty line
    bool Write(std::string_view text);
    bool SendFile(int file, uint64_t offset, uint64_t size);

private:
    int Read(char* buffer, int size);

    const int m_socket;
    SSL* m_ssl = nullptr;
    std::string m_received; // what came after the last block of lines
};
