/*
 * Signs a digest with ECDSA so that the same key and digest give the same signature. The private
 * key and the reduced digest seed an HMAC generator, which yields candidates for the secret number
 * until one fits. From it come the two values that OpenSSL would otherwise prepare at random, and
 * OpenSSL does the rest. Secret octets are wiped and secret numbers cleared when their holders go.
 */
#include "certstore/repeatable_ecdsa.h"

// OpenSSL 3.0 takes the secret number only through functions that it calls old.
#define OPENSSL_SUPPRESS_DEPRECATED
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <memory>

#include "platform/secret.h"

namespace certstore {

namespace {

template <auto release>
struct Release {
  template <class T>
  void operator()(T* object) const {
    release(object);
  }
};
using Number = std::unique_ptr<BIGNUM, Release<BN_clear_free>>;
using Key = std::unique_ptr<EC_KEY, Release<EC_KEY_free>>;
using Point = std::unique_ptr<EC_POINT, Release<EC_POINT_clear_free>>;
using Scratch = std::unique_ptr<BN_CTX, Release<BN_CTX_free>>;

const uint8_t* octets(std::string_view text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

/// A string of secret octets.
struct Octets {
  // The destructor rules out implicit moves, so assigning a result copies it, and the temporary is
  // wiped as it goes.
  std::string text;
  ~Octets() { platform::wipe(text); }

  static Octets of(const BIGNUM* number, size_t size) {
    Octets result{std::string(size, '\0')};
    // Keeps zeros in front, as HMAC must see the full width: with size 32, the number 5 becomes 31
    // zeros and a 5.
    BN_bn2binpad(number, reinterpret_cast<uint8_t*>(result.text.data()), static_cast<int>(size));
    return result;
  }
};

/// The numbers that RFC 6979, 3.2, makes of a key and a digest, one after another.
class SecretNumbers {
 public:
  SecretNumbers(std::string_view key, std::string_view digest)
      : hash_(digest.size() == 48 ? EVP_sha384() : EVP_sha256()),
        state_{std::string(digest.size(), '\1')},
        mac_key_{std::string(digest.size(), '\0')} {
    stir('\0', key, digest);
    stir('\1', key, digest);
  }

  // Each draw after the first stirs the state again, or it would not follow the RFC. The view
  // lasts until the next call.
  std::string_view next() {
    if (used_) stir('\0', {}, {});
    used_ = true;
    state_ = mac(state_.text);
    return state_.text;
  }

 private:
  Octets mac(std::string_view message) const {
    Octets result{std::string(state_.text.size(), '\0')};
    HMAC(hash_, mac_key_.text.data(), static_cast<int>(mac_key_.text.size()), octets(message),
         message.size(), reinterpret_cast<uint8_t*>(result.text.data()), nullptr);
    return result;
  }
  void stir(char step, std::string_view key, std::string_view digest) {
    Octets message{std::string()};
    // Reserved in full, for P-256 up to 32 + 1 + 32 + 32 = 97 octets, because growing would leave
    // copies of the key in freed memory.
    message.text.reserve(state_.text.size() + 1 + key.size() + digest.size());
    message.text.append(state_.text).append(1, step).append(key).append(digest);
    mac_key_ = mac(message.text);
    state_ = mac(state_.text);
  }

  const EVP_MD* hash_;
  Octets state_, mac_key_;
  bool used_ = false;
};

}  // namespace

std::optional<std::string> sign_repeatably(EVP_PKEY* handle, std::string_view digest) {
  const Key key(EVP_PKEY_get1_EC_KEY(handle));
  const EC_GROUP* group = key ? EC_KEY_get0_group(key.get()) : nullptr;
  const BIGNUM* order = group ? EC_GROUP_get0_order(group) : nullptr;
  // The order of P-256 takes 32 octets and that of P-384 takes 48. A digest of another length than
  // the order, or a key that is not EC, gets nothing.
  if (!order || static_cast<size_t>(BN_num_bytes(order)) != digest.size()) return std::nullopt;
  const size_t size = digest.size();
  const Scratch scratch(BN_CTX_secure_new());
  const Number reduced(BN_bin2bn(octets(digest), static_cast<int>(size), nullptr));
  // A digest can exceed the order although both are equally long; the generator must be fed the
  // remainder.
  BN_nnmod(reduced.get(), reduced.get(), order, scratch.get());

  SecretNumbers numbers(Octets::of(EC_KEY_get0_private_key(key.get()), size).text,
                        Octets::of(reduced.get(), size).text);
  for (;;) {
    const Number secret(BN_bin2bn(octets(numbers.next()), static_cast<int>(size), nullptr));
    // Out of range means another draw, not a remainder, which would favour some numbers.
    if (BN_is_zero(secret.get()) || BN_cmp(secret.get(), order) >= 0) continue;
    BN_set_flags(secret.get(), BN_FLG_CONSTTIME);

    const Point point(EC_POINT_new(group));
    const Number x(BN_new()), inverse(BN_secure_new());
    if (!EC_POINT_mul(group, point.get(), secret.get(), nullptr, nullptr, scratch.get()) ||
        !EC_POINT_get_affine_coordinates(group, point.get(), x.get(), nullptr, scratch.get()) ||
        !BN_nnmod(x.get(), x.get(), order, scratch.get()) ||
        !BN_mod_inverse(inverse.get(), secret.get(), order, scratch.get()))
      return std::nullopt;
    if (BN_is_zero(x.get())) continue;

    std::string signature(static_cast<size_t>(ECDSA_size(key.get())), '\0');
    unsigned length = 0;
    // Given the inverse and x, OpenSSL draws no random number of its own.
    if (!ECDSA_sign_ex(0, octets(digest), static_cast<int>(size),
                       reinterpret_cast<uint8_t*>(signature.data()), &length, inverse.get(),
                       x.get(), key.get()))
      return std::nullopt;
    signature.resize(length);
    return signature;
  }
}

}  // namespace certstore
