#include "pdf_engine/fonts/type1.h"
#include "pdf_engine/fonts/compact_type1.h"
#include "pdf_engine/fonts/trim_type1.h"

using namespace pdf_editor::pdf::fonts;

/// What the font's cipher hides, in the clear: nobody finds his way through a cipher by chance.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string secret(reinterpret_cast<const char*>(data), size);
  const std::string hidden = type1_encipher("0000" + secret, 55665);
  trim_type1("eexec ", hidden);
  compact_type1("%!PS /FontMatrix [0.001 0 0 0.001 0 0] eexec " + hidden);
  return 0;
}
