#pragma once

#include <filesystem>
#include <string_view>

#include "certstore/signing_key.h"
#include "platform/secret.h"

namespace certstore {

/// Opens a .p12 or .pfx file, which holds a certificate with its private key.
Result<SigningKey, SignError> open_certificate_file(const std::filesystem::path& path,
                                                    const Secret& password);
Result<SigningKey, SignError> read_certificate_file(std::string_view bytes, const Secret& password);

}  // namespace certstore
