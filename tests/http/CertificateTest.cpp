#include <gtest/gtest.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <future>

#include "http/QzUrl.h"

namespace {

template <typename T>
auto owned(T* object, void (*release)(T*)) {
  return std::unique_ptr<T, void (*)(T*)>(object, release);
}

// Right in everything, but signed by itself.
void certifyItself(SSL_CTX* context) {
  const auto key = owned(EVP_EC_gen("P-256"), EVP_PKEY_free);
  const auto certificate = owned(X509_new(), X509_free);
  X509_NAME* const name = X509_get_subject_name(certificate.get());
  X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC,
                             reinterpret_cast<const unsigned char*>("127.0.0.1"), -1, -1, 0);
  X509_set_issuer_name(certificate.get(), name);
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -3600);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
  X509_set_pubkey(certificate.get(), key.get());
  X509_sign(certificate.get(), key.get(), EVP_sha256());
  ASSERT_EQ(SSL_CTX_use_certificate(context, certificate.get()), 1);
  ASSERT_EQ(SSL_CTX_use_PrivateKey(context, key.get()), 1);
}

TEST(Certificate, OneThatSignsItselfFailsTheTransfer) {
  std::signal(SIGPIPE, SIG_IGN);
  const auto context = owned(SSL_CTX_new(TLS_server_method()), SSL_CTX_free);
  certifyItself(context.get());
  const auto listener = owned(BIO_new_accept("127.0.0.1:0"), BIO_free_all);
  ASSERT_EQ(BIO_do_accept(listener.get()), 1);
  const std::string port = BIO_get_accept_port(listener.get());

  auto handshake = std::async(std::launch::async, [&] {
    BIO_do_accept(listener.get());
    BIO* const connection = BIO_pop(listener.get());
    const auto session = owned(SSL_new(context.get()), SSL_free);
    SSL_set_bio(session.get(), connection, connection);
    const bool done = SSL_accept(session.get()) == 1;
    return std::pair(done, SSL_get_current_cipher(session.get()) != nullptr);
  });
  std::vector<char> body;
  std::vector<std::string> headers;
  EXPECT_EQ(QzUrl().Get("https://127.0.0.1:" + port, body, headers), QzUrl::UNSPECIFIED);
  const auto [done, cameToTheCertificate] = handshake.get();
  EXPECT_TRUE(cameToTheCertificate);
  EXPECT_FALSE(done);
}

// Handlers run in the reverse order of their registration, so this one would find OpenSSL cleaned
// up.
TEST(Encryption, LastsWhileWorkersMayStillTransferAtTheProcessesEnd) {
  std::atexit([] {
    if (!owned(SSL_CTX_new(TLS_client_method()), SSL_CTX_free)) _exit(1);
  });
  QzUrl();
}

}  // namespace
