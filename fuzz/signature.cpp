/*
 * Reads the input as signed data. For each signer whose certificate is found, it summarises the
 * certificate, walks its chain and checks the signer against a fixed message; then the same data
 * is read as a timestamp token.
 */
#include <string_view>

#include "pdf_engine/signatures/chain.h"
#include "pdf_engine/signatures/timestamp_token.h"

using namespace pdf_editor::sign;

/// The input is what the /Contents of a signature holds.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string_view container(reinterpret_cast<const char*>(bytes), size);
  const auto data = SignedData::read(container);
  if (!data) return 0;
  for (const SignerInfo& signer : data->signers) {
    const auto certificate = data->certificate_of(signer);
    if (!certificate) continue;
    (void)certstore::CertificateSummary::of(*certificate);
    (void)walk_chain(data->certificates, *certificate);
    (void)check_signer(*data, signer, *certificate, {"message"});
  }
  (void)read_timestamp_token(*data, {"message"});
  return 0;
}
