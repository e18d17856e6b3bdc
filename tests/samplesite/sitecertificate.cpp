#include "tests/samplesite/sitecertificate.h"

#include <openssl/evp.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>
#include <string>

namespace {

constexpr int Day = 24 * 60 * 60;

struct Deleter {
    void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
    void operator()(X509* certificate) const { X509_free(certificate); }
    void operator()(X509_EXTENSION* extension) const { X509_EXTENSION_free(extension); }
    void operator()(FILE* file) const { fclose(file); }
};
template <class Object>
using Owned = std::unique_ptr<Object, Deleter>;

void Check(bool succeeded, const char* call)
{
    if (!succeeded)
        throw std::runtime_error(std::string("certificate: ") + call + " failed");
}

void AddExtension(X509* certificate, int kind, const char* value)
{
    const Owned<X509_EXTENSION> extension(X509V3_EXT_conf_nid(nullptr, nullptr, kind, value));
    Check(extension && X509_add_ext(certificate, extension.get(), -1) == 1, "X509_add_ext");
}

Owned<X509> MakeCertificate(EVP_PKEY* key)
{
    Owned<X509> certificate(X509_new());
    Check(certificate != nullptr, "X509_new");
    X509_set_version(certificate.get(), X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), 1);
    X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -Day);
    X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 30 * Day);
    X509_set_pubkey(certificate.get(), key);

    X509_NAME* name = X509_get_subject_name(certificate.get());
    X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("Sample site"), -1, -1,
                               0);
    X509_set_issuer_name(certificate.get(), name);
    AddExtension(certificate.get(), NID_basic_constraints, "critical,CA:TRUE");
    AddExtension(certificate.get(), NID_subject_alt_name, "IP:127.0.0.1,DNS:localhost");
    Check(X509_sign(certificate.get(), key, EVP_sha256()) != 0, "X509_sign");
    return certificate;
}

std::filesystem::path WriteCertificate(X509* certificate)
{
    std::string path = (std::filesystem::temp_directory_path() / "samplesite-XXXXXX").string();
    const int descriptor = mkstemp(path.data());
    Check(descriptor >= 0, "mkstemp");
    const Owned<FILE> file(fdopen(descriptor, "w"));
    Check(file && PEM_write_X509(file.get(), certificate) == 1, "PEM_write_X509");
    return path;
}

} // namespace

SiteCertificate::SiteCertificate()
{
    const Owned<EVP_PKEY> key(EVP_EC_gen("P-256"));
    Check(key != nullptr, "EVP_EC_gen");
    const Owned<X509> certificate = MakeCertificate(key.get());
    m_context = SSL_CTX_new(TLS_server_method());
    Check(m_context != nullptr, "SSL_CTX_new");
    Check(SSL_CTX_use_certificate(m_context, certificate.get()) == 1, "SSL_CTX_use_certificate");
    Check(SSL_CTX_use_PrivateKey(m_context, key.get()) == 1, "SSL_CTX_use_PrivateKey");
    m_file = WriteCertificate(certificate.get());
}

SiteCertificate::~SiteCertificate()
{
    SSL_CTX_free(m_context);
    std::error_code ignored;
    std::filesystem::remove(m_file, ignored);
}
