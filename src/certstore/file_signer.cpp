/*
 * Signs a finished digest with a key in memory: elliptic curve keys go through sign_repeatably,
 * the others through OpenSSL's RSA signing with PKCS #1 padding.
 */
#include "certstore/file_signer.h"

#include <openssl/evp.h>
#include <openssl/rsa.h>

#include "certstore/repeatable_ecdsa.h"

namespace certstore {

namespace {

const SignError failed(SignError::Kind::SigningInternal);

}  // namespace

Result<std::string, SignError> FileSigner::sign(std::string_view digest) {
  if (EVP_PKEY_get_base_id(key_.get()) == EVP_PKEY_EC) {
    auto signature = sign_repeatably(key_.get(), digest);
    return signature ? Result<std::string, SignError>(std::move(*signature)) : Err(failed);
  }
  const std::unique_ptr<EVP_PKEY_CTX, void (*)(EVP_PKEY_CTX*)> work(
      EVP_PKEY_CTX_new(key_.get(), nullptr), EVP_PKEY_CTX_free);
  if (!work || EVP_PKEY_sign_init(work.get()) <= 0 ||
      EVP_PKEY_CTX_set_rsa_padding(work.get(), RSA_PKCS1_PADDING) <= 0 ||
      EVP_PKEY_CTX_set_signature_md(work.get(), EVP_sha256()) <= 0)
    return Err(failed);
  const auto bytes = reinterpret_cast<const uint8_t*>(digest.data());
  size_t size = 0;
  // Without a buffer the call only reports the room needed. The second call sets `size` to the
  // length really written, hence the resize.
  if (EVP_PKEY_sign(work.get(), nullptr, &size, bytes, digest.size()) <= 0) return Err(failed);
  std::string signature(size, '\0');
  if (EVP_PKEY_sign(work.get(), reinterpret_cast<uint8_t*>(signature.data()), &size, bytes,
                    digest.size()) <= 0)
    return Err(failed);
  signature.resize(size);
  return signature;
}

}  // namespace certstore
