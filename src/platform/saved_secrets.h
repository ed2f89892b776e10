#pragma once

#include <optional>
#include <string>

#include "foundation/result.h"
#include "platform/secret.h"

// Passwords that the user wants kept. They lie in the desktop's keyring, never in a file of ours.
// Every call may wait for the user, who unlocks the keyring: not on the UI thread. An error is the
// service's own text; where no keyring runs, all of them fail.

namespace platform {

struct SecretPlace {
  std::string purpose;  ///< "timestamp"
  std::string account;  ///< "ana@https://example.com/tsa"
};

/// Nothing when none was saved there.
Result<std::optional<Secret>, std::string> read_secret(const SecretPlace& place);
/// Takes the place of an earlier one. `label` is what the user sees in the keyring.
Result<void, std::string> save_secret(const SecretPlace& place, const std::string& label,
                                      const Secret& secret);
/// It is no error when there was none.
Result<void, std::string> forget_secret(const SecretPlace& place);

}  // namespace platform
