#pragma once

#include <string>

#include "certstore/signing_key.h"
#include "pdf_engine/signatures/timestamp.h"

namespace pdf_editor::sign {

/// The container of a new signature over `parts`: what "ETSI.CAdES.detached" stands for. It has
/// been checked. `server` may be null.
Result<std::string, SignError> build_container(const certstore::SigningKey& key,
                                               const certstore::Parts& parts,
                                               TimestampServer* server, const JobControl& job);

}  // namespace pdf_editor::sign
