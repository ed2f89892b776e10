#pragma once

#include <optional>
#include <string>
#include <vector>

#include "certstore/certificate.h"

namespace pdf_editor::sign {

/// Where the way from a signer's certificate to the one that vouches for it ends.
struct ChainResult {
  enum class Kind : uint8_t {
    SelfSigned,     ///< the signer vouches for itself
    Root,           ///< `name` does
    MissingIssuer,  ///< `name` would have to say more, but its certificate is not at hand
    BrokenChain,    ///< somebody is said to vouch who did not, or may not
  };
  Kind kind{};
  std::string name;
  friend bool operator==(const ChainResult&, const ChainResult&) = default;
};

/// Follows the issuers among `certificates`. Nothing when a signature on the way is of a kind that
/// cannot be checked here.
std::optional<ChainResult> walk_chain(const std::vector<certstore::Certificate>& certificates,
                                      const certstore::Certificate& signer);

}  // namespace pdf_editor::sign
