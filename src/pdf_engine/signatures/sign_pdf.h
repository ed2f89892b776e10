#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "certstore/signing_key.h"
#include "pdf_engine/signatures/appearance.h"
#include "pdf_engine/signatures/timestamp.h"

namespace pdf_editor::sign {

/// The box of a visible signature, on the page as it is shown.
struct SignaturePlace {
  uint32_t page = 0;  ///< from 0
  engine::Rect box;   ///< moved onto the page when it reaches over the edge
  /// The page's size when the box was drawn: it may have changed since.
  float page_width = 0, page_height = 0;
};

struct SignRequest {
  certstore::SigningKey key;
  int64_t signing_time = 0;  ///< seconds since 1970
  int32_t utc_offset_minutes = 0;
  std::string reason, location, contact_info;  ///< left out when blank
  std::optional<SignaturePlace> place;         ///< none for an invisible signature
  SignatureLook look;
};

/// What follows the unchanged file so that it holds one more signature over everything. `server`
/// may be null. The signer may block, and so may the time stamp.
Result<std::string, SignError> sign_pdf(const SignRequest& request, const pdf::Reader& reader,
                                        TimestampServer* server = nullptr,
                                        const JobControl& job = {});

/// Signs the file `source`, as it is saved, into `target`. The target appears, or is replaced, only
/// once it is whole and its signature has been checked.
Result<void, SignError> sign_file(const SignRequest& request, const std::filesystem::path& source,
                                  const std::string& password, const std::filesystem::path& target,
                                  TimestampServer* server = nullptr, const JobControl& job = {});

}  // namespace pdf_editor::sign
