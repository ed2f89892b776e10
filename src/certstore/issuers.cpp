/*
 * Extends a certificate's chain upwards with issuers from OpenSSL's default certificate directory,
 * one step at a time, until a self-issued certificate is reached or no issuer is found.
 */
#include "certstore/issuers.h"

#include <openssl/x509_vfy.h>

#include "certstore/signing_key.h"

namespace certstore {

namespace {

struct Free {
  void operator()(X509* object) const { X509_free(object); }
  void operator()(X509_STORE* object) const { X509_STORE_free(object); }
  void operator()(X509_STORE_CTX* object) const { X509_STORE_CTX_free(object); }
};

std::optional<Certificate> to_certificate(const X509* x509) {
  uint8_t* der = nullptr;
  // Because `der` is null, i2d_X509 allocates the buffer, which has to be released with
  // OPENSSL_free.
  const int size = i2d_X509(x509, &der);
  if (size <= 0) return std::nullopt;
  auto certificate =
      Certificate::read({reinterpret_cast<const char*>(der), static_cast<size_t>(size)});
  OPENSSL_free(der);
  return certificate;
}

}  // namespace

void add_known_issuers(const Certificate& certificate, std::vector<Certificate>& issuers) {
  const std::unique_ptr<X509_STORE, Free> store(X509_STORE_new());
  const std::unique_ptr<X509_STORE_CTX, Free> search(X509_STORE_CTX_new());
  if (!X509_STORE_load_path(store.get(), X509_get_default_cert_dir()) ||
      !X509_STORE_CTX_init(search.get(), store.get(), nullptr, nullptr))
    return;
  // The search starts above what `issuers` already supplies. If that ends at an intermediate, a
  // root found in the first step is added and ends the loop.
  Certificate top = order_chain(certificate, issuers).back();
  constexpr int longest = 16;
  // The limit stops authorities that certify each other from going round for ever.
  for (int steps = 0; steps < longest && !top.is_self_issued(); ++steps) {
    auto bytes = reinterpret_cast<const uint8_t*>(top.der().data());
    const std::unique_ptr<X509, Free> x509(
        d2i_X509(nullptr, &bytes, static_cast<long>(top.der().size())));
    X509* found = nullptr;
    if (!x509 || X509_STORE_CTX_get1_issuer(&found, search.get(), x509.get()) <= 0) return;
    // get1 hands over a reference of its own, which must be freed.
    const std::unique_ptr<X509, Free> owned(found);
    const auto issuer = to_certificate(found);
    if (!issuer) return;
    issuers.push_back(top = *issuer);
  }
}

}  // namespace certstore
