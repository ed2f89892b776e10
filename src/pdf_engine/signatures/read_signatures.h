#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "certstore/certificate.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/signatures/chain.h"

namespace pdf_editor::sign {

enum class SignatureStatus : uint8_t {
  Valid,              ///< it holds and covers the whole file
  ValidChangedAfter,  ///< it holds; something was added later, often another signature
  Altered,            ///< the signed bytes are not the ones that were signed
  Broken,             ///< it cannot be read, or nobody's key made it
  Unsupported,        ///< nobody can tell: it uses an algorithm that we lack
};
std::string_view name_of(SignatureStatus status);

struct TimestampInfo {
  std::string authority;
  int64_t time = 0;  ///< seconds since 1970
  bool verified = false;
};

/// What a document's signature says, and whether it is true. Only the certificates that came with
/// the document are asked: whether the person behind them is who they say is for the reader.
struct SignatureReport {
  std::string field_name;
  std::optional<std::string> name, reason, location, contact_info;
  std::optional<int64_t> signing_time;  ///< as the signer wrote it; seconds since 1970
  int32_t signing_time_offset = 0;      ///< minutes east of UTC
  std::string subfilter;
  bool document_timestamp = false;
  std::optional<certstore::CertificateSummary> certificate;
  std::optional<ChainResult> chain;
  std::optional<TimestampInfo> timestamp;
  /// Nothing when there is no time to go by.
  std::optional<bool> valid_at_signing_time;
  std::optional<uint32_t> page;  ///< from 0
  uint64_t signed_end = 0;       ///< of the signed bytes in the file; 0 when nobody knows
  SignatureStatus status = SignatureStatus::Broken;

  /// Who signed: by the certificate, or else by their own word; empty when neither says.
  std::string signer() const;
};

/// Checks every signature of the file, in the order of its form. An empty list also means that the
/// file could not be read.
std::vector<SignatureReport> read_signatures(const pdf::Reader& reader);
std::vector<SignatureReport> read_signatures(const pdf::SourceBytes& file,
                                             const std::string& password = "");

}  // namespace pdf_editor::sign
