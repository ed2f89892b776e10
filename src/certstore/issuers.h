#pragma once

#include <vector>

#include "certstore/certificate.h"

namespace certstore {

/// Adds the authorities above `certificate` that the system trusts, as far as `issuers` lacks them.
void add_known_issuers(const Certificate& certificate, std::vector<Certificate>& issuers);

}  // namespace certstore
