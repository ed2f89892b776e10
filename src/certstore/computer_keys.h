#pragma once

#include <optional>
#include <string>
#include <vector>

#include "certstore/signing_key.h"
#include "platform/secret.h"

// The user's own certificates on this computer: those in the NSS database that browsers and mail
// programs share. Its private keys never leave it.

namespace certstore::computer {

/// Those with a private key. An empty list also when the user has no database; the error is the
/// library's own text.
Result<std::vector<Certificate>, std::string> list_keys();

/// The key of one of them. Fails with KeychainLocked when the database wants a password and
/// `password` is missing or wrong.
Result<SigningKey, SignError> key_of(const std::string& fingerprint,
                                     const std::optional<Secret>& password = std::nullopt);

}  // namespace certstore::computer
