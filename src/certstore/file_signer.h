#pragma once

#include <memory>

#include "certstore/signing_key.h"

namespace certstore {

/// Signs with a private key in memory, which OpenSSL overwrites at the end. The same digest always
/// gives the same signature.
class FileSigner : public Signer {
 public:
  explicit FileSigner(std::shared_ptr<EVP_PKEY> key) : key_(std::move(key)) {}
  Result<std::string, SignError> sign(std::string_view digest) override;

 private:
  std::shared_ptr<EVP_PKEY> key_;
};

}  // namespace certstore
