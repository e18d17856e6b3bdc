#pragma once
// A self-signed certificate for 127.0.0.1, created when the site starts.

#include <openssl/ssl.h>

#include <filesystem>

class SiteCertificate {
public:
    SiteCertificate(); // throws std::runtime_error
    ~SiteCertificate();
    SiteCertificate(const SiteCertificate&) = delete;
    SiteCertificate& operator=(const SiteCertificate&) = delete;

    SSL_CTX* GetContext() const { return m_context; }
    const std::filesystem::path& GetFile() const { return m_file; } // PEM; deleted with this object

private:
    SSL_CTX* m_context = nullptr;
    std::filesystem::path m_file;
};
