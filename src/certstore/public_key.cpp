/*
 * Reads public keys and checks signatures with them. PublicKey::read accepts only the kinds and
 * sizes that are supported here and gives an empty key for anything else. verify_signature looks
 * the algorithm up in a table, prepares an OpenSSL context for its scheme, then hashes the message
 * and compares. Unsupported means that no check took place, Invalid that one was made and failed.
 */
#include "certstore/public_key.h"

#include <openssl/core_names.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <algorithm>

namespace certstore {

using der::Oid;

namespace {

enum class Scheme : uint8_t { Ecdsa, Rsa, RsaPss };

struct Row {
  Oid oid;
  Scheme scheme;
  std::optional<DigestAlgorithm> digest;
};
// Rows without a digest name only a kind of key, so the caller's `otherwise` decides. For RSA-PSS
// the digest comes from the algorithm's parameters instead.
constexpr Row signature_algorithms[] = {
    {Oid("1.2.840.10045.2.1"), Scheme::Ecdsa, {}},
    {Oid("1.2.840.10045.4.1"), Scheme::Ecdsa, DigestAlgorithm::Sha1},
    {Oid("1.2.840.10045.4.3.2"), Scheme::Ecdsa, DigestAlgorithm::Sha256},
    {Oid("1.2.840.10045.4.3.3"), Scheme::Ecdsa, DigestAlgorithm::Sha384},
    {Oid("1.2.840.10045.4.3.4"), Scheme::Ecdsa, DigestAlgorithm::Sha512},
    {Oid("1.2.840.113549.1.1.1"), Scheme::Rsa, {}},
    {Oid("1.2.840.113549.1.1.5"), Scheme::Rsa, DigestAlgorithm::Sha1},
    {Oid("1.2.840.113549.1.1.11"), Scheme::Rsa, DigestAlgorithm::Sha256},
    {Oid("1.2.840.113549.1.1.12"), Scheme::Rsa, DigestAlgorithm::Sha384},
    {Oid("1.2.840.113549.1.1.13"), Scheme::Rsa, DigestAlgorithm::Sha512},
    {Oid("1.2.840.113549.1.1.10"), Scheme::RsaPss, {}},
};

/// P-256 and P-384, by name alone: a curve that is spelled out could be a weak one.
KeyKind curve_of(std::string_view key_info) {
  // The key info is a sequence that starts with the algorithm, whose parameter is the curve's
  // identifier. A spelled-out curve is a sequence there, so read_oid gives nothing and neither
  // comparison matches.
  const auto key = der::first_element(key_info);
  const auto algorithm = key ? der::first_element(key->content) : std::nullopt;
  const auto parts = algorithm ? der::read_algorithm(*algorithm) : std::nullopt;
  const auto curve = parts && parts->parameters ? der::read_oid(*parts->parameters) : std::nullopt;
  if (curve == Oid("1.2.840.10045.3.1.7")) return KeyKind::P256;
  if (curve == Oid("1.3.132.0.34")) return KeyKind::P384;
  return KeyKind::Unsupported;
}

bool has_sound_exponent(const EVP_PKEY* key) {
  BIGNUM* exponent = nullptr;
  if (!EVP_PKEY_get_bn_param(key, OSSL_PKEY_PARAM_RSA_E, &exponent)) return false;
  // The common exponent 65537 is odd and 17 bits long, so it passes; 1 would leave a signature
  // equal to its padded message.
  const bool sound = BN_is_odd(exponent) && !BN_is_one(exponent) && BN_num_bits(exponent) <= 33;
  BN_free(exponent);
  return sound;
}

}  // namespace

PublicKey PublicKey::read(std::string_view key_info) {
  // d2i_PUBKEY moves the pointer it is given, so it gets a copy.
  auto bytes = reinterpret_cast<const uint8_t*>(key_info.data());
  PublicKey key;
  key.handle = {d2i_PUBKEY(nullptr, &bytes, static_cast<long>(key_info.size())), EVP_PKEY_free};
  if (!key.handle) return {};
  const int type = EVP_PKEY_get_base_id(key.handle.get());
  if (type == EVP_PKEY_EC) {
    key.kind = curve_of(key_info);
  } else if (type == EVP_PKEY_RSA || type == EVP_PKEY_RSA_PSS) {
    const int bits = EVP_PKEY_get_bits(key.handle.get());
    if (bits >= 1024 && bits <= 8192 && has_sound_exponent(key.handle.get())) {
      key.kind = KeyKind::Rsa;
      // Rounded up to whole bytes: 2047 bits become (2047 + 7) / 8 * 8 = 2048.
      key.bits = (bits + 7) / 8 * 8;
    }
  }
  // Returning a fresh key also drops the handle, so a rejected key does not keep a usable one.
  return key.kind == KeyKind::Unsupported ? PublicKey{} : key;
}

SignatureCheck verify_signature(const PublicKey& key, const der::AlgorithmId& algorithm,
                                DigestAlgorithm otherwise, const Parts& message,
                                std::string_view signature) {
  using enum SignatureCheck;
  const auto row = std::ranges::find(signature_algorithms, algorithm.oid, &Row::oid);
  if (row == std::end(signature_algorithms) || key.kind == KeyKind::Unsupported ||
      (row->scheme == Scheme::Ecdsa) == (key.kind == KeyKind::Rsa))
    return Unsupported;

  DigestAlgorithm digest = row->digest.value_or(otherwise);
  const std::unique_ptr<EVP_PKEY_CTX, void (*)(EVP_PKEY_CTX*)> check(
      EVP_PKEY_CTX_new(key.handle.get(), nullptr), EVP_PKEY_CTX_free);
  bool ready = EVP_PKEY_verify_init(check.get()) > 0;
  if (row->scheme == Scheme::RsaPss) {
    const auto parameters = read_pss_params(algorithm.parameters);
    if (!parameters) return Unsupported;
    digest = parameters->digest;
    // The padding has to be set first, as OpenSSL refuses a salt length while the padding is not
    // PSS.
    ready = ready && EVP_PKEY_CTX_set_rsa_padding(check.get(), RSA_PKCS1_PSS_PADDING) > 0 &&
            EVP_PKEY_CTX_set_signature_md(check.get(), library_digest(digest)) > 0 &&
            EVP_PKEY_CTX_set_rsa_pss_saltlen(check.get(), parameters->salt_length) > 0;
  } else if (row->scheme == Scheme::Rsa) {
    ready = ready && EVP_PKEY_CTX_set_rsa_padding(check.get(), RSA_PKCS1_PADDING) > 0 &&
            EVP_PKEY_CTX_set_signature_md(check.get(), library_digest(digest)) > 0;
  }
  if (!ready) return Unsupported;

  // Hashed only now, because PSS parameters may have replaced the digest. ECDSA sets no digest on
  // the context and checks the hash as given.
  const std::string hash = digest_parts(digest, message);
  const int verdict =
      EVP_PKEY_verify(check.get(), reinterpret_cast<const uint8_t*>(signature.data()),
                      signature.size(), reinterpret_cast<const uint8_t*>(hash.data()), hash.size());
  // OpenSSL returns 0 for a mismatch and may return a negative value for a malformed signature;
  // both count as Invalid.
  return verdict == 1 ? Valid : Invalid;
}

}  // namespace certstore
