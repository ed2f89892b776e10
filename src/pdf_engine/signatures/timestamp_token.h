#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "pdf_engine/signatures/cms.h"

namespace pdf_editor::sign {

/// What an authority says about when it saw a message (RFC 3161).
struct TimestampToken {
  std::string authority;  ///< empty when its certificate is missing
  int64_t time = 0;       ///< seconds since 1970
  std::string nonce;      ///< without leading zeros; empty when there is none
  bool matches = false;   ///< it is about this message
  bool signature_holds = false;

  bool verified() const { return matches && signature_holds; }
};

/// Reads a token that should be about `message`; nothing when it is none.
std::optional<TimestampToken> read_timestamp_token(const SignedData& token, const Parts& message);

}  // namespace pdf_editor::sign
